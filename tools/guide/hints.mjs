// What a friend adds at one quest, where a player would otherwise lose time.
export const tips = {
  // Classes
  1506: "He is the one who knows how to call a Voidwalker.",
  2458: "Fire the flare gun close to him, then type /salute. Otherwise he fights you.",
  2460: "Stand before him and type /salute.",
  2478: "The tower stands right beside Fizzule. Sneak past what you can; the cache is at the top.",
  6002: "The Moonkin Stone stands just west of Camp Taurajo. Use the Lunardust there and be ready for a fight.",
  1520: "Kodo Rock is the lone rock east of Camp Narache. Drink the sapta there, and the spirit shows itself.",
  1517: "Drink the sapta up on the rock, and the spirit shows itself.",
  1471: "Use the rune on the summoning circle close to him. Begin with full health and mana.",
  1504: "Use the glyphs on the summoning circle close to him. Begin with full health and mana.",
  1474: "The same circle as for the Voidwalker. Let the Voidwalker hold her.",
  1513: "The same circle as for the Voidwalker. Let the Voidwalker hold her.",
  1795: "The circle lies right beside him. Fear does not help here; your demon does.",
  // Durotar and Orgrimmar
  5441: "The foreman gives you a blackjack. Use it on every peon that sleeps.",
  790: "He lives up on the plateau and hits hard for this level: start with full health.",
  6394: "The pick lies in the cave, on the way to Yarrog.",
  794: "Yarrog waits at the very end of the cave.",
  812: "This one runs against the clock. Go straight there and straight back.",
  816: "Any of the crocolisks along the river can have it. Take them as they come.",
  827: "Skull Rock is full of cultists who stand close together: pull them one by one. If Gazz'uz drops an eye, it begins another quest.",
  815: "The eggs lie on the beach. Their mothers are never far.",
  // Mulgore
  766: "All four beasts live all over Mulgore. Collect on the way to everything else.",
  765: "Fizsprocket stands deep inside the mine. Clear your way back before you fight him.",
  776: "Arra'chea is a big kodo that wanders around the north. Look around before you search.",
  // Tirisfal
  354: "Three of the family, in three places on the farm. The mills have the fourth for another quest.",
  408: "The crypt is narrow: pull to the stairs.",
  // The Barrens
  4921: "Mankrik's wife. You now know the answer to the most asked question of the Barrens.",
  881: "Sergra's horn calls him: use it at his lair.",
  882: "Lay a fresh zhevra carcass at the dead tree and he comes.",
  899: "Sixty tusks sound like a lot. Start now and let them pile up during the other quilboar quests.",
  905: "Three nests, three colours, one feather for each.",
  863: "The shredder walks by itself. Stay close: a few goblins jump at you on the way.",
  898: "You lead him out through the whole fort, so clear the yard before you talk to him.",
  962: "The flowers grow in the cave in front of the dungeon, too. You need no group for them.",
  959: "Mad Magglish hides in the cave in front of the dungeon. You need no group for him.",
  873: "It swims in the sea. Fight close to the shore, so that you can breathe.",
  868: "Each mound can have a guest. Have some health left when you dig.",
  // Stonetalon and Ashenvale
  6523: "Rest before the last stretch: three of them wait there.",
  6641: "Muglash lights the brazier, then the naga come in waves. Vorsha is the last.",
  6482: "Ruul walks out slowly through the whole camp. Clear the path first.",
  6544: "Torek and his men storm the place with you. Let them go first.",
  1088: "He stands on the upper floor among his guards. When he is dead, jump down and run.",
  1090: "Piznik picks up the orders while you keep the others off him.",
  // Hillsbrad
  498: "The two prisoners are chained in different corners of Durnholde.",
  546: "The skulls come by themselves while you fight for the Battle of Hillsbrad.",
  553: "The last stop is in Southshore, an Alliance town. Run in, use it, run out.",
  // Thousand Needles
  1149: "Yes, you really have to jump. You land softly.",
  4904: "She walks down through the camp. Stay between her and the Grimtotem.",
  4770: "The cave is behind you by then. Just stay close to him.",
  1110: "The pieces lie all over the flats. Pick them up during the other quests here.",
  // Desolace
  1368: "Fight Magram centaurs until the Gelkis call you a friend. Never help both clans: each hates you for the other.",
  5561: "Catch one kodo at a time and walk it home. It follows you.",
  5821: "The caravan only passes now and then. If it is not here, go on and look again later.",
  5943: "The same caravan, the same patience. Be rested when it leaves.",
  5381: "Something comes out of the stone when you hit it.",
  // Stranglethorn and the swamps
  605: "The basilisks stun. One at a time.",
  1173: "Fight him until he gives up and runs. You do not have to kill him.",
  1270: "He stops to look at plants. Use the time to rest.",
  // Tanaris and Feralas
  1560: "Tooga is slow. Walk beside him, or he gets lost and you begin again.",
  3161: "Wear the helmet from Marvon: it shows you where the ornaments lie.",
  82: "It goes down deep. Clear one room at a time and remember the way out.",
  3520: "Use the bramble on a dead screecher, then talk to the spirit that comes out.",
  7003: "Shrink them with the zapper first. A small giant is an easy giant.",
  2767: "The robot breaks easily, and two groups wait on its way. Be rested.",
  836: "The robot breaks easily, and two groups wait on its way. Be rested.",
  // Searing Gorge, Azshara, Un'Goro
  3463: "The braziers burn on top of the four towers.",
  4284: "Pick up every coloured crystal from the moment you enter the crater. They are needed again and again.",
  4491: "When he faints, use his canteen on him.",
  4292: "Lay out the meat and the gland, then step back.",
  3883: "You need the hive wall from inside. Run past what you can.",
  // Felwood, Winterspring
  4506: "Let the kitten out at the moonwell, wait until it has changed, and walk it home.",
  8460: "Every furbolg you fight here makes the Timbermaw like you more. They guard the tunnel to Winterspring.",
  // The plaguelands
  5098: "You only have to reach the foot of each tower. No need to fight the whole town.",
  4971: "Use Chromie's device at the silos: it makes the parasites show themselves.",
  5149: "The three parts lie in the ruined houses around Pamela.",
  5211: "The spirits rise when the ghouls around here die. Talk to them quickly.",
  4972: "The boxes stand inside the ruined houses.",
};

// What to do, where the tables only say that there is something to do.
// An empty phrase: nothing, the way there is all.
const escort = (name) => `bring ${name} out alive`;
export const phrases = {
  1795: "summon a Felhunter and defeat it", 5441: "wake 5 Lazy Peons",
  5648: "heal Grunt Kor'ja and cast Power Word: Fortitude on him", 5650: "heal Deathguard Kel and cast Power Word: Fortitude on him", 5727: "talk to Neeru Fireblade", 5930: "talk to the Great Bear Spirit",
  6002: "defeat Lunaclaw and talk to its spirit", 6129: "cure 10 Sickly Gazelles with the salve", 5211: "talk to 15 Darrowshire Spirits",
  2478: "take Gallywix's head and what his cache holds", 92484: "use the Humming Recall Crystal", 94438: "use the Symbol of Life on Deathguard Falgan in Venomweb Vale",
  76156: "collect 5 Seaforium Mining Charges in the Venture Co. mine southeast of Thunder Bluff", 76160: "collect 8 Windfury Cones north of Thunder Bluff and use the Mortar and Pestle",
  96241: "collect 5 Gloomrise Toxin Samples from the gnawed corpses in Gloomrise", 96260: "collect 3 Crystalline Silk from Gloomrise Spinners", 95774: "collect 4 of Olgra's Adornments from the quilboar",
  93225: "collect 5 Carved Centaur Totems from centaurs of any clan", 98095: "place 3 Apothecary Vials on the peaks of Hillsbrad",
  590: "fight Calvin Montague until he gives up", 6395: "get the remains of Samuel Fipps and bury them at Marla's grave",
  786: "burn the three attack plans in the camp",
  532: "kill Magistrate Burnside and 5 Hillsbrad Councilmen, destroy the Hillsbrad Proclamation and take the Hillsbrad Town Registry",
  764: "kill 14 Venture Co. Workers and 6 Venture Co. Supervisors", 784: "kill 10 Kul Tiras Sailors, 8 Kul Tiras Marines and Lieutenant Benedict",
  1471: "summon a Voidwalker and defeat it", 1504: "summon a Voidwalker and defeat it", 1474: "summon a Succubus and defeat her", 1513: "summon a Succubus and defeat her",
  94434: "collect 10 Linen Cloth; people of all kinds drop it", 92466: "find the Signet of Akir; Windshaper Boro tells you where",
  809: "",
  503: "get the Rusted Iron Key from Jailor Borhuin and free Gol'dir", 1950: "find the chicken called \"Plucky\" Johnson and get it to talk",
  2843: "wait until Scooty has set up the transporter",
  201: "walk up to the camp and have a look", 665: "protect the professor while he works", 863: escort("the shredder"),
  870: "dive to the bottom of the pool", 898: escort("Gilthares Firebough"), 1090: "stay with Piznik until he is done",
  1144: escort("Willix"), 1149: "step off the edge of the rock", 1173: "challenge Overlord Mok'Morokk", 1270: escort("Stinky"), 1273: "listen to what Reethe says",
  1393: escort("Galen"), 1560: "lead Tooga back to Torta", 2742: escort("Rin'ji"), 2767: "bring the homing robot to the coast", 2904: escort("Kernobee"), 836: "bring the homing robot to the coast",
  2932: "put up the message where everybody sees it", 3453: "wait until Kalaran has made the torch", 3525: "guard Belnistrasz until his work is done", 3625: "wait until Galvan has made the weapon",
  546: "collect 30 skulls from the people of Hillsbrad", 4022: "get the molt of a Frenzied Black Drake and show it to Cyrus",
  4491: escort("Ringo"), 4492: "look for the lost one in the caves of the volcano", 4506: "lead a corrupted saber back home", 4770: escort("Pao'ka"), 4842: "go and see Darkwhisper Gorge", 4904: escort("Lakota Windsong"),
  5096: "burn the tent and put up the banner", 5821: "guard the caravan", 5943: "guard the caravan", 6025: "climb the tower",
  6132: escort("Melizza"), 6482: escort("Ruul Snowhoof"), 6523: "guard Kaya on her way home", 6544: "storm the outpost with Torek", 6641: "help Muglash at the brazier",
  90902: "heal 5 injured deathguards with Holy Light", 92474: "jump from the top of the watchtower and walk on air", 94414: "speak with Halaan Hawk-Eye and look at the anchor",
  94489: "heal 7 druids and find Jorel Windsinger", 96101: "sit down at Raan's campfire until you feel rested", 96604: "sit down at Brakk's campfire until you feel rested",
  96605: "sit down at Kaga's campfire until you feel rested", 96607: "sit down at Eleanor's campfire until you feel rested", 97242: "gather cuttings of cattail and speargrass",
  97485: "buy the herbs from Nida, the twigs from Nata, the thread from Mahu and the flint from Naal, then light the incense at Hunter's Rise",
  99049: "look for signs of the attacker", 99108: "win 3 duels against novice warriors or players", 99134: "punish 5 deathguards", 99141: "collect the reports of Dillinger, Kristof and Gordo",
  4505: "fill the flasket at the corrupted moonwell", 4921: "find the Beaten Corpse", 5098: "mark the four towers of Andorhal with the torch",
  5561: "use the kombobulator on 5 kodos and walk each one home", 1960: "make the rift spawn visible with the cantation and catch three of them in the coffers", 5534: "get Some Rune from a Spitelash Siren", 3463: "light the four sentry braziers", 92401: "look for Edward Heartweaver in the Ruins of Lordaeron", 94913: "", 92514: "say hello to Illaya Amberwind and Coriella Calmbreeze", 5149: "find the three parts of the doll",
};

// Quests that are done where another one is, as far as anybody knows.
export const besides = { 95774: 899 };
