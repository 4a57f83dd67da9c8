import { Banner, Button } from "@core";
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { FLOW_SAVE_DEACTIVATES_TEXT } from "../../model";
import type { FlowEditor } from "./use-flow-editor";

const COMPLEX_TEXT =
  "This flow has a non-linear graph (merge points or back-edges) that the linear step editor cannot fully represent. You can still edit step content, but saving will re-wire the flow linearly by step order. Avoid saving if you need the original branching preserved.";

/** Something that the user has to choose before a save goes on. */
const Decision = ({ text, children }: { text: string; children: ReactNode }) => (
  <Banner tone="waits" icon={TriangleAlert} className="flow-confirm" action={<span className="acts">{children}</span>}>
    {text}
  </Banner>
);

/** What stands between the flow and its next save. */
export function FlowNotices({ editor }: { editor: FlowEditor }) {
  const { draft, saving, activating } = editor;
  return (
    <div className="flow-notices">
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
      {draft.complex && draft.mode === "linear" && (
        <Banner icon={TriangleAlert} className="flow-complex">
          {COMPLEX_TEXT}
        </Banner>
      )}
    </div>
  );
}
