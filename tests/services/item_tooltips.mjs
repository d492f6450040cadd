const names = {
  765: "Silverleaf",
  774: "Malachite",
  785: "Mageroyal",
  818: "Tigerseye",
  1210: "Shadowgem",
  2589: "Linen Cloth",
  2592: "Wool Cloth",
  2770: "Copper Ore",
  2771: "Tin Ore",
  2840: "Copper Bar",
  4306: "Silk Cloth",
  13468: "Black Lotus",
  14047: "Runecloth",
  19019: "Thunderfury, Blessed Blade of the Windseeker",
};

export default {
  "GET /tooltip/item/:id": ({ params }) => {
    const name = names[params.id];
    return (
      name && {
        name,
        quality: 1,
        icon: "inv_misc_questionmark",
        tooltip: `<table><tr><td><b>${name}</b></td></tr></table>`,
      }
    );
  },
};
