import type { CompactEmojiPickerProps } from "./compact-emoji-picker";
import { type LateComponent, useLateComponent } from "./use-late-component";
import "./emoji.css";

const picker: LateComponent<CompactEmojiPickerProps> = {
  load: () => import("./compact-emoji-picker").then((module) => module.CompactEmojiPicker),
};

/** The picker and its table come with the first use, not with the first screen; its room is there at once. */
export function CompactEmojiPicker(props: CompactEmojiPickerProps) {
  const Picker = useLateComponent(picker);
  return Picker ? (
    <Picker {...props} />
  ) : (
    <div className="emoji-picker compact">
      <div className="field" />
      <div className="emoji-body" />
    </div>
  );
}
