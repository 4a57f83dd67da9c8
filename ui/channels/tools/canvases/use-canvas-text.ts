import { askConfirm, useWrites } from "@core";
import { useEffect, useRef, useState } from "react";
import { type Canvas, createCanvas, isGone, saveCanvas } from "./canvas";
import { dropCanvasDraft, keepCanvasDraft, readCanvasDraft } from "./canvas-draft";
import { type CanvasText, isSameText, mergeTexts } from "./merge-texts";

export type CanvasMode = "view" | "edit";

interface Editing {
  text: CanvasText;
  /** The canvas over which the text is written: what others store later is put together with it. */
  base: Canvas;
}

const asStored = (canvas: Canvas): Editing => ({
  text: { title: canvas.title, content: canvas.content },
  base: canvas,
});

function begin(canvas: Canvas): Editing {
  const draft = readCanvasDraft(canvas);
  if (!draft || isSameText(draft, canvas)) return asStored(canvas);
  const { title, content, base = canvas } = draft;
  return { text: { title, content }, base };
}

/** What was written on while `sent` was on its way counts from there, also when others' changes came back with it. */
const baseAfter = (sent: CanvasText, stored: Canvas): Canvas =>
  isSameText(sent, stored) ? stored : { ...stored, title: sent.title, content: sent.content, updated_at: "" };

/** The draft of what has been saved goes. It may have been written on in the meantime, also after leaving the canvas. */
function settleDraft(slug: string, sent: CanvasText, stored: Canvas): void {
  const draft = readCanvasDraft(stored);
  if (!draft) return;
  if (isSameText(draft, sent)) dropCanvasDraft(stored.id);
  else keepCanvasDraft(slug, baseAfter(sent, stored), draft);
}

/** Stores a text whose canvas was deleted as a new one. */
async function saveAnew(slug: string, lostId: string, text: CanvasText): Promise<Canvas> {
  const made = await createCanvas(slug, text.title.trim().slice(0, 200));
  // From now on the draft is the new canvas's, whatever becomes of the next request.
  keepCanvasDraft(slug, made, text);
  dropCanvasDraft(lostId);
  const saved = await saveCanvas(slug, made, text).catch(() => null);
  if (saved) dropCanvasDraft(made.id);
  return saved?.canvas ?? made;
}

export interface CanvasTextOptions {
  slug: string;
  /** As the engine has it, or had it before it was deleted. */
  canvas: Canvas;
  isDeleted: boolean;
  /** What the engine has now. Also called when the canvas has left the screen meanwhile. */
  onSaved: (canvas: Canvas) => void;
  /** The text of a deleted canvas is now a new one. */
  onSavedAnew: (canvas: Canvas) => void;
}

/** The text of an open canvas. Until it is stored, each change is kept on this machine. */
export function useCanvasText({ slug, canvas, isDeleted, onSaved, onSavedAnew }: CanvasTextOptions) {
  const [editing, setEditing] = useState(() => begin(canvas));
  const [mode, setMode] = useState<CanvasMode>("view");
  const [hasGone, setGone] = useState(isDeleted);
  const [clashAt, setClashAt] = useState<number | null>(null);
  const { error, running, write } = useWrites();
  const latest = useRef(editing);
  const known = useRef(canvas);

  const take = (next: Editing) => {
    latest.current = next;
    setEditing(next);
  };
  // A save that was begun before the canvas was left and opened again has ended.
  useEffect(() => {
    if (known.current === canvas) return;
    known.current = canvas;
    const next = begin(canvas);
    latest.current = next;
    setEditing(next);
  }, [canvas]);
  const tell = (stored: Canvas) => {
    known.current = stored;
    onSaved(stored);
  };

  const change = (part: Partial<CanvasText>) => {
    const { base } = latest.current;
    const text = { ...latest.current.text, ...part };
    const isStored = isSameText(text, canvas) && !hasGone;
    take(isStored ? asStored(canvas) : { text, base });
    if (isStored) dropCanvasDraft(canvas.id);
    else keepCanvasDraft(slug, base, text);
  };

  const save = () => {
    const { text: sent, base } = latest.current;
    setClashAt(null);
    if (hasGone) return write("save", () => saveAnew(slug, canvas.id, sent), onSavedAnew);
    const send = () =>
      saveCanvas(slug, base, sent).catch((failure: unknown) => {
        if (isGone(failure)) setGone(true);
        throw failure;
      });
    return write("save", send, ({ canvas: stored, clash: both }) => {
      const { text } = latest.current;
      if (both) {
        const next = mergeTexts(sent, text, both.text).text;
        take({ text: next, base: stored });
        // The canvas may have been opened again and written on.
        if (isSameText(readCanvasDraft(canvas) ?? text, text)) keepCanvasDraft(slug, stored, next);
        setClashAt(both.at);
      } else {
        settleDraft(slug, sent, stored);
        const isWhole = isSameText(text, sent);
        take(isWhole ? asStored(stored) : { text, base: baseAfter(sent, stored) });
        if (isWhole) setMode("view");
      }
      tell(stored);
    });
  };

  const discard = async () => {
    const question = { title: "Discard your unsaved draft?", confirmLabel: "Discard draft" };
    if (!(await askConfirm({ ...question, variant: "destructive" }))) return false;
    dropCanvasDraft(canvas.id);
    take(asStored(known.current));
    setClashAt(null);
    return true;
  };

  return {
    ...editing.text,
    mode,
    setMode,
    change,
    save,
    discard,
    saving: running("save"),
    error,
    /** Where others changed the same lines: both versions stand there. */
    clashAt,
    hasGone,
    /** The text differs from what the engine has. */
    isUnsaved: hasGone || !isSameText(editing.text, canvas),
  };
}
