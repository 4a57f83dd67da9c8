import { Button, clashText, FieldNote, IconButton, LinkButton, useEscape, useKeptText, useLatest } from "@core";
import { Pencil } from "lucide-react";
import { useLayoutEffect, useRef, useState } from "react";
import { ChannelMarkdown, mostAtFirst } from "../../../agents";
import { showTask } from "../../../crewline";
import { MarkdownDescriptionEditor } from "../parts/markdown-editor";
import { usePutAside } from "../parts/use-put-aside";

const MOST_HEIGHT = 134;

export interface TaskDescriptionProps {
  taskId: string;
  text: string;
  readOnly: boolean;
  /** False when it was refused: the editor then stays open. */
  onSave: (text: string) => Promise<boolean>;
}

export function TaskDescription({ taskId, text, readOnly, onSave }: TaskDescriptionProps) {
  const [written, keepWritten] = useKeptText(`description:${taskId}`);
  const [typed, setTyped] = useState<string | null>(null);
  const [isAside, setAside] = usePutAside(`description:${taskId}`);
  // A long description is here, and may be changed, only after its beginning.
  const draft = isAside ? null : (typed ?? (readOnly ? null : written || null));
  /** The text that the draft began with. */
  const [start, setStart] = useKeptText(`description-before:${taskId}`);
  const [isSaving, setSaving] = useState(false);
  const write = (next: string | null) => {
    setTyped(next);
    keepWritten(next ?? "");
    if (next === null) setStart("");
  };
  const latest = useLatest(typed ?? written);
  useEscape(draft !== null, () => setAside(true));
  const isClash = draft !== null && text !== start && !isSaving;
  const acts = useRef<HTMLDivElement>(null);
  // What is said of a clash would push them out of sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it comes and goes above them
  useLayoutEffect(() => {
    acts.current?.scrollIntoView?.({ block: "nearest" });
  }, [draft === null, isClash]);

  if (draft !== null) {
    const save = async () => {
      setSaving(true);
      const isSaved = await onSave(draft);
      setSaving(false);
      if (!isSaved) return;
      // On a slow connection somebody has written on meanwhile.
      if (latest.current === draft) write(null);
      else setStart(draft);
    };
    return (
      <div className="task-words task-about">
        <MarkdownDescriptionEditor
          label="Description"
          rows={6}
          // One that was begun before a look elsewhere takes no keys.
          autoFocus={typed !== null}
          placeholder="Task description… (markdown supported)"
          value={draft}
          onChange={write}
        />
        {isClash && <FieldNote error>{clashText("description")}</FieldNote>}
        <div ref={acts} className="acts">
          <Button small busy={isSaving} onClick={() => void save()}>
            Save
          </Button>
          <Button small kind="quiet" onClick={() => write(null)}>
            Cancel
          </Button>
        </div>
      </div>
    );
  }
  const edit = () => {
    setAside(false);
    if (!written) setStart(text);
    setTyped(written || text);
  };
  if (!text.trim())
    return (
      <div className="task-words task-about meta">
        {readOnly ? "No description." : <LinkButton onClick={edit}>No description — click to add.</LinkButton>}
      </div>
    );
  return (
    <div className="task-words task-about">
      <FoldedText text={text} />
      {!readOnly && <IconButton icon={Pencil} size="sm" label="Edit description" onClick={edit} />}
    </div>
  );
}

/** A long description shows its beginning. */
function FoldedText({ text }: { text: string }) {
  const content = useRef<HTMLDivElement>(null);
  const [isLong, setLong] = useState(false);
  const [isWhole, setWhole] = useState(false);
  const most = mostAtFirst(text);
  useLayoutEffect(() => {
    const element = content.current;
    if (!element) return;
    const measure = () => setLong(element.scrollHeight > MOST_HEIGHT);
    measure();
    // A picture in it comes later, and the focus mode has other widths.
    const watcher = new ResizeObserver(measure);
    watcher.observe(element);
    return () => watcher.disconnect();
  }, []);
  return (
    <>
      <div className={isLong && !isWhole ? "task-folded" : undefined}>
        <div ref={content}>
          <ChannelMarkdown content={text} most={isWhole ? Number.POSITIVE_INFINITY : most} onTaskOpen={showTask} />
        </div>
      </div>
      {(isLong || most < Number.POSITIVE_INFINITY) && (
        <LinkButton aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
          {isWhole ? "Show less" : "Show more"}
        </LinkButton>
      )}
    </>
  );
}
