import { askConfirm, useWrites } from "@core";
import { useEffect, useRef, useState } from "react";
import { type Canvas, createCanvas, isGone, openCanvas, SAVING, saveCanvas } from "./canvas";
import { dropCanvasDraft, keepCanvasDraft, readCanvasDraft } from "./canvas-draft";
import { type CanvasText, isSameText, mergeTexts } from "./merge-texts";

export type CanvasMode = "view" | "edit";

interface Editing {
  text: CanvasText;
  /** The canvas over which the text is written: what others store later is put together with it. */
  base: Canvas;
  /** What was sent to be saved and has no answer yet: the engine may have it. */
  sent?: CanvasText;
}

const asStored = (canvas: Canvas): Editing => ({
  text: { title: canvas.title, content: canvas.content },
  base: canvas,
});

function begin(canvas: Canvas): Editing {
  const draft = readCanvasDraft(canvas);
  if (!draft || isSameText(draft, canvas)) return asStored(canvas);
  const { title, content, base = canvas, sent } = draft;
  return { text: { title, content }, base, sent };
}

/** What was written on while `sent` was on its way counts from there, also when others' changes came back with it. */
const baseAfter = (sent: CanvasText, stored: Canvas): Canvas =>
  isSameText(sent, stored) ? stored : { ...stored, title: sent.title, content: sent.content, updated_at: "" };

/**
 * The canvas from which the next save counts. When the last one arrived and only its answer was lost, its words are the
 * user's own: put together with the text that they went on from, they would stand there twice.
 */
async function baseNow(slug: string, { base, sent }: Editing): Promise<Canvas> {
  if (!sent) return base;
  const stored = await openCanvas(slug, base.id, SAVING);
  const hasArrived = isSameText(mergeTexts(base, sent, stored).text, stored);
  return hasArrived ? baseAfter(sent, stored) : base;
}

/** The draft of what has been saved goes. It may have been written on in the meantime, also after leaving the canvas. */
function settleDraft(slug: string, sent: CanvasText, stored: Canvas): void {
  const draft = readCanvasDraft(stored);
  if (!draft) return;
  if (isSameText(draft, sent)) dropCanvasDraft(stored.id);
  else keepCanvasDraft(slug, baseAfter(sent, stored), draft);
}

/** Stores a text whose canvas was deleted as a new one. */
async function saveAnew(slug: string, text: CanvasText): Promise<Canvas> {
  const made = await createCanvas(slug, text.title.trim().slice(0, 200));
  const saved = await saveCanvas(slug, made, text).catch(() => null);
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
    const { base, sent } = latest.current;
    const text = { ...latest.current.text, ...part };
    const isStored = isSameText(text, canvas) && !hasGone;
    take(isStored ? asStored(canvas) : { text, base, sent });
    if (isStored) dropCanvasDraft(canvas.id);
    else keepCanvasDraft(slug, base, text, sent);
  };

  const save = () => {
    const { text: sent } = latest.current;
    setClashAt(null);
    if (hasGone)
      return write(
        "save",
        () => saveAnew(slug, sent),
        (stored) => {
          // What did not arrive or was written since is now a draft of the new canvas.
          const text = readCanvasDraft(canvas) ?? latest.current.text;
          if (!isSameText(text, stored)) keepCanvasDraft(slug, stored, text);
          dropCanvasDraft(canvas.id);
          onSavedAnew(stored);
        },
      );
    const send = async () => {
      try {
        const base = await baseNow(slug, latest.current);
        latest.current = { ...latest.current, base, sent };
        const draft = readCanvasDraft(canvas);
        if (draft) keepCanvasDraft(slug, base, draft, sent);
        return await saveCanvas(slug, base, sent);
      } catch (failure) {
        if (!isGone(failure)) throw failure;
        setGone(true);
        throw new Error("This canvas was deleted meanwhile. Your text is kept locally.");
      }
    };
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
