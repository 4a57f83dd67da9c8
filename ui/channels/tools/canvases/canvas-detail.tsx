/*
 * Draws one canvas as a page: title, mode switch and actions on top, then a line of facts and
 * trouble, then either the drawn markdown or a text field with its preview. `useCanvasText` owns
 * the user's text, the mode, saving and clashes; the components send it changes and show what it
 * returns, while `canvas` gives the age and the last editor. Leaving, saving and deleting are
 * passed on to the parent through callbacks.
 */
import {
  askConfirm,
  Button,
  type FocusHeir,
  Icon,
  mergeClassNames,
  Segmented,
  TextBox,
  takeLostFocus,
  useBrief,
  useKeptFocus,
  usePaneLayout,
} from "@core";
import { ArrowLeft } from "lucide-react";
import { useDeferredValue, useEffect, useRef } from "react";
import { ChannelMarkdown } from "../../../agents";
import type { Skin } from "../../record";
import { ToolPage } from "../frame";
import { type Canvas, deleteCanvas } from "./canvas";
import { type Actor, formatCanvasAge, LastEditor } from "./last-editor";
import { type CanvasMode, useCanvasText } from "./use-canvas-text";

const MODES: { value: CanvasMode; label: string }[] = [
  { value: "view", label: "View" },
  { value: "edit", label: "Edit" },
];

/** After a save the keyboard goes on where the canvas can be written again. */
const chosenMode: FocusHeir = (around) =>
  around.at(-1)?.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]');

export interface CanvasDetailProps {
  channelSlug: string;
  canvas: Canvas;
  /** Somebody has deleted it, and the user still has a text of it. */
  isDeleted?: boolean;
  resolveActor: (canvas: Canvas) => Actor;
  onBack: () => void;
  onSaved: (canvas: Canvas) => void;
  /** The text of a deleted canvas was stored as a new one. */
  onSavedAnew: (canvas: Canvas) => void;
  /**
   * Called after the request has succeeded and the draft is dropped, so the parent has nothing
   * left to delete.
   */
  onDelete: () => void;
  /**
   * Without it there is no button for sharing.
   */
  onShareToChannel?: (text: string) => void;
  skin?: Skin;
}

/**
 * The first limit goes with the whole page and the second with the two halves, so each is judged
 * by its own element.
 */
const ONE_LINE_FROM = 620;
const HALVES_FROM = 560;

/** One canvas, to read and to write. */
export function CanvasDetail(props: CanvasDetailProps) {
  const { channelSlug, canvas, isDeleted = false, resolveActor, onBack, onDelete, onShareToChannel } = props;
  const { onSaved, onSavedAnew } = props;
  // Title and content go through the same editor, so a changed title makes the canvas unsaved just
  // as changed content does. `hasGone` can turn true while the page is open, for example when a
  // save finds that the canvas was deleted, and is therefore read from here and not from
  // `isDeleted`.
  const editor = useCanvasText({ slug: channelSlug, canvas, isDeleted, onSaved, onSavedAnew });
  const { title, content, mode, hasGone, clashAt } = editor;
  const [shared, showShared] = useBrief<true>(2_000);
  // The same ref serves the kept focus and the measuring of the width, so it has to stay on the
  // outermost element.
  const page = useKeptFocus<HTMLDivElement>(chosenMode);
  const isTight = usePaneLayout(page, ONE_LINE_FROM) === "replace";
  const actor = resolveActor(canvas);

  // Sends the title as it stands in the field, saved or not, and none of the content. A canvas
  // called "Plan" gives "📄 Canvas: **Plan**", an empty title gives "Untitled".
  const share = () => {
    onShareToChannel?.(`📄 Canvas: **${title || "Untitled"}**`);
    showShared(true);
  };
  // The request runs as `act` inside the question, so a failure is shown there and can be tried
  // again. Nothing after the question happens unless it was confirmed.
  const remove = async () => {
    const question = { title: "Delete this canvas?", message: "This cannot be undone.", confirmLabel: "Delete" };
    const act = () => deleteCanvas(channelSlug, canvas.id);
    if (!(await askConfirm({ ...question, variant: "destructive", act }))) return;
    // Before the parent is told: a draft that stayed would bring the canvas back into the list as
    // a deleted one with unsaved text.
    editor.drop();
    onDelete();
  };
  // A canvas that has gone has no stored text to return to, so once its draft is discarded the
  // page closes. Where the canvas still exists, the page stays open.
  const discard = async () => {
    if ((await editor.discard()) && hasGone) onBack();
  };

  // A clash goes before the editor's own error. It is compared with null because 0 is a position
  // too: the very start of the text.
  const trouble =
    clashAt !== null
      ? `${actor.label || "Somebody"} changed the same lines. Both versions stand at the cursor: keep what is right and save again.`
      : editor.error;
  // The title can be changed in both modes, so "Save" also appears in "View" as soon as something
  // is unsaved. Once the canvas has gone, "Delete" is left out and the same save button offers to
  // store the text as a new canvas.
  return (
    <ToolPage ref={page} aria-label={title || "Untitled"}>
      <header className={mergeClassNames("tool-head canvas-head", isTight && "tight")}>
        <button type="button" ref={takeLostFocus} className="tool-back" aria-label="← Canvas" onClick={onBack}>
          <Icon icon={ArrowLeft} className="mark" />
          Canvas
        </button>
        <input
          className="tool-title canvas-title"
          aria-label="Title"
          placeholder="Untitled"
          value={title}
          onChange={(event) => editor.change({ title: event.target.value })}
        />
        <Segmented quiet label="Mode" options={MODES} value={mode} onChange={editor.setMode} />
        {onShareToChannel && (
          <Button kind="quiet" small onClick={share}>
            {shared ? "Shared ✓" : "Share to channel"}
          </Button>
        )}
        {!hasGone && (
          <Button kind="quiet" small className="danger" onClick={() => void remove()}>
            Delete
          </Button>
        )}
        {mode === "edit" || editor.isUnsaved ? (
          <Button kind="primary" small busy={editor.saving} busyLabel="Saving…" onClick={() => void editor.save()}>
            {hasGone ? "Save as new canvas" : "Save"}
          </Button>
        ) : (
          // Else "Share to channel" would move under the pointer that has just pressed "Edit".
          <span className="btn small canvas-save-room" aria-hidden>
            Save
          </span>
        )}
      </header>
      <div className="canvas-facts">
        <span>Last edited {formatCanvasAge(canvas)} by</span>
        <LastEditor canvas={canvas} actor={actor} />
        {editor.isUnsaved && (
          <>
            <span className="tone-attention">{hasGone ? "· deleted · unsaved draft" : "· unsaved draft"}</span>
            <Button kind="quiet" small disabled={editor.saving} onClick={() => void discard()}>
              Discard draft
            </Button>
          </>
        )}
        <span className="grow" />
        {trouble && (
          <span className="tone-danger" role="alert">
            {trouble}
          </span>
        )}
      </div>
      {mode === "edit" ? (
        <CanvasHalves content={content} clashAt={clashAt} onChange={(next) => editor.change({ content: next })} />
      ) : (
        <div className="scroll">
          {content.trim() ? (
            <ChannelMarkdown className="canvas-written" content={content} />
          ) : (
            <p className="canvas-written faint">This canvas is empty. Switch to Edit to start writing.</p>
          )}
        </div>
      )}
    </ToolPage>
  );
}

interface CanvasHalvesProps {
  content: string;
  /**
   * A position in `content` where the cursor is to stand, or null without a clash.
   */
  clashAt: number | null;
  onChange: (content: string) => void;
}

/** What is written, and how it will look. */
function CanvasHalves({ content, clashAt, onChange }: CanvasHalvesProps) {
  const halves = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const isTight = usePaneLayout(halves, HALVES_FROM) === "replace";
  // A long document takes longer to draw than the next key.
  const shown = useDeferredValue(content);
  // Runs once per mount, which means at each switch to "Edit", since the halves aren't rendered in
  // "View".
  useEffect(() => {
    // Whoever has clicked "Edit" writes. The arrow keys stay in the switch, and other keys where they are typed.
    if (!document.activeElement?.matches(":focus-visible")) field.current?.focus({ preventScroll: true });
  }, []);
  // Stands after the effect above on purpose of order: where both run at mount, the cursor still
  // ends at the clash, and the field gets the focus even if the keyboard was elsewhere.
  useEffect(() => {
    if (clashAt === null) return;
    // Not selected: the next key would take both away.
    field.current?.setSelectionRange(clashAt, clashAt);
    // Focus comes after the cursor is placed, so the next key already lands at the clash.
    field.current?.focus();
  }, [clashAt]);
  return (
    <div ref={halves} className={mergeClassNames("canvas-halves", isTight && "tight")}>
      <section>
        <h3 id="canvas-markdown">Markdown</h3>
        <TextBox
          ref={field}
          className="scroll"
          aria-labelledby="canvas-markdown"
          placeholder="Write in markdown…"
          spellCheck={false}
          value={content}
          onChange={(event) => onChange(event.target.value)}
        />
      </section>
      <section aria-label="Preview">
        <h3>Preview</h3>
        <div className="scroll">
          {shown.trim() ? (
            <ChannelMarkdown className="canvas-written" content={shown} />
          ) : (
            <p className="canvas-written faint">Nothing to preview yet.</p>
          )}
        </div>
      </section>
    </div>
  );
}
