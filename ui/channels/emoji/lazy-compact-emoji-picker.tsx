import { latePart } from "@core";
import "./emoji.css";

/** Its room is there at once. */
export const CompactEmojiPicker = latePart(
  () => import("./compact-emoji-picker").then((module) => module.CompactEmojiPicker),
  <div className="emoji-picker compact">
    <div className="field" />
    <div className="emoji-body" />
  </div>,
);
