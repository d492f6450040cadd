// What saves a player time at one quest, and where no table tells the place.
export const hints = {
  5149: "The three parts of the doll lie in the ruined houses around Pamela.",
};
