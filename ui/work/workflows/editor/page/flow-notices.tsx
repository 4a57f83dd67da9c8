/*
 * Shows the editor's error and the decisions that a save can wait for: whose version stays after a
 * clash, and what becomes of an active flow. The notices don't exclude each other, so several can
 * stand at once. Nothing is decided here; each button calls a method of the editor, which holds
 * the state that shows or hides them.
 */
import { Banner, Button } from "@core";
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { FLOW_SAVE_DEACTIVATES_TEXT } from "../../model";
import type { FlowEditor } from "./use-flow-editor";

/** Something that the user has to choose before a save goes on. */
const Decision = ({ text, children }: { text: string; children: ReactNode }) => (
  <Banner tone="waits" icon={TriangleAlert} className="flow-confirm" action={<span className="acts">{children}</span>}>
    {text}
  </Banner>
);

/** What stands between the flow and its next save. */
export function FlowNotices({ editor }: { editor: FlowEditor }) {
  // A running save disables the buttons that would start another. Re-activating also waits until
  // no activation is under way, which is when activating is null.
  const { saving, activating } = editor;
  return (
    <div className="flow-notices scroll">
      {editor.error && <Banner tone="danger">{editor.error}</Banner>}
      {editor.clash && (
        <Decision text="Somebody else has saved this workflow since you opened it: what is stored is theirs, not what you see here. Only one of the two can stay.">
          <Button small onClick={editor.loadTheirs}>
            Load theirs
          </Button>
          <Button small disabled={saving} onClick={editor.saveOver}>
            Save mine
          </Button>
        </Decision>
      )}
      {editor.confirming && (
        <Decision text={FLOW_SAVE_DEACTIVATES_TEXT}>
          <Button small onClick={editor.cancel}>
            Cancel
          </Button>
          <Button small disabled={saving} onClick={() => editor.save(true)}>
            Save and deactivate
          </Button>
          <Button small disabled={saving || activating !== null} onClick={() => editor.activate(true)}>
            Save and re-activate
          </Button>
        </Decision>
      )}
    </div>
  );
}
