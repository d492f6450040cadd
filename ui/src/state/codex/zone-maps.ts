import { webApi } from "../../bridge/web";

export const loadMapFloors = webApi.listMapFloors;
export const loadMapPins = webApi.listMapPins;
