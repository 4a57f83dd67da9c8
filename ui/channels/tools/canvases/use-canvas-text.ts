import { askConfirm } from "@core";
import { useState } from "react";
import { useSavedText } from "../frame";
import { type Canvas, canvasKeeper, createCanvas, isGone } from "./canvas";
import { canvasDraft } from "./canvas-draft";
import { type CanvasText, isSameText } from "./merge-texts";

export type CanvasMode = "view" | "edit";

/** Stores a text whose canvas was deleted as a new one. */
async function saveAnew(slug: string, text: CanvasText): Promise<Canvas> {
  const made = await createCanvas(slug, text.title.trim().slice(0, 200));
  const saved = await canvasKeeper(slug, made.id)
    .store(text, made)
    .catch(() => null);
  return saved?.stored ?? made;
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
  const [mode, setMode] = useState<CanvasMode>("view");
  const [wasRefused, setRefused] = useState(false);
  const hasGone = isDeleted || wasRefused;
  const draft = canvasDraft(slug, canvas);
  const editor = useSavedText({ keeper: canvasKeeper(slug, canvas.id), stored: canvas, hasGone, draft });
  const { title, content } = editor.text ?? canvas;

  const save = () => {
    if (hasGone)
      return editor.write(
        "save",
        () => saveAnew(slug, { title, content }),
        (stored) => {
          // What did not arrive or was written since is now a draft of the new canvas.
          const text = draft.read()?.text ?? { title, content };
          if (!isSameText(text, stored)) canvasDraft(slug, stored).keep({ text, base: stored });
          draft.keep(null);
          onSavedAnew(stored);
        },
      );
    const explain = (failure: unknown) => {
      if (!isGone(failure)) return failure;
      setRefused(true);
      return new Error("This canvas was deleted meanwhile. Your text is kept locally.");
    };
    editor.save(({ stored }) => {
      if (editor.isWhole()) setMode("view");
      onSaved(stored);
    }, explain);
  };

  const discard = async () => {
    const question = { title: "Discard your unsaved draft?", confirmLabel: "Discard draft" };
    if (!(await askConfirm({ ...question, variant: "destructive" }))) return false;
    editor.discard();
    return true;
  };

  return {
    ...editor,
    ...{ title, content, mode, setMode, hasGone, save, discard },
    drop: editor.discard,
    change: (part: Partial<CanvasText>) => editor.change({ title, content, ...part }),
  };
}
