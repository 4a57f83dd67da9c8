import { perUser } from "@core";
import type { ChannelConfigFile, ConfigPlace } from "./config-files";

interface LeftText {
  text: string;
  /** The file over which it was written. Others may have changed it since. */
  base: ChannelConfigFile;
  /** What was sent to be saved and had no answer yet: the engine may have it. */
  sent?: string;
}

/** What was not saved when its user went elsewhere. It waits until they come back or sign out. */
const leftTexts = perUser(new Map<string, LeftText>());

const keyOf = ({ slug, file }: ConfigPlace) => `${slug}/${file}`;

export const leftText = (place: ConfigPlace): LeftText | undefined => leftTexts.get(keyOf(place));
export const leaveText = (place: ConfigPlace, left: LeftText): void => void leftTexts.set(keyOf(place), left);
export const dropLeftText = (place: ConfigPlace): void => void leftTexts.delete(keyOf(place));
