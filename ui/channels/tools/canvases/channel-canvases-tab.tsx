import {
  Button,
  EmptyState,
  Field,
  FieldNote,
  isComposingKeyEvent,
  ListStates,
  takeLostFocus,
  useLoaded,
  useWrites,
} from "@core";
import { FileText, Plus } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import type { ChannelMember, Skin } from "../../record";
import { AddItem, Shelf, ShelfItem, ToolHead, ToolPage } from "../frame";
import { type Canvas, createCanvas, fetchCanvases, isGone, openCanvas } from "./canvas";
import { CanvasDetail } from "./canvas-detail";
import { draftedCanvases } from "./canvas-draft";
import { type Actor, formatCanvasAge, LastEditor } from "./last-editor";
import "./canvases.css";

export interface ChannelCanvasesTabProps {
  channelSlug: string;
  members: readonly ChannelMember[];
  /** Sends a text into the channel as the user's message. */
  onShareToChannel?: (text: string) => void;
  skin?: Skin;
}

interface OpenCanvas {
  canvas: Canvas;
  isDeleted?: boolean;
}

/** The documents that a channel writes together: all of them, or the open one. */
export function ChannelCanvasesTab(props: ChannelCanvasesTabProps) {
  const { channelSlug, members, onShareToChannel, skin = "classic" } = props;
  const loaded = useLoaded(channelSlug, fetchCanvases);
  const { error, running, write, clearError } = useWrites();
  const [open, setOpen] = useState<OpenCanvas | null>(null);
  /** The canvas that was open last takes the focus back. */
  const [lastId, setLastId] = useState("");
  const [newTitle, setNewTitle] = useState<string | null>(null);

  const resolveActor = ({ last_edited_by, last_edited_by_type }: Canvas): Actor => ({
    kind: last_edited_by_type === "agent" ? "agent" : "human",
    label: members.find(({ member_id }) => member_id === last_edited_by)?.name || last_edited_by,
  });

  /** What was pressed last: a canvas that comes late doesn't take the place of another. */
  const asked = useRef("");
  const show = (next: OpenCanvas | null) => {
    asked.current = "";
    if (next) setLastId(next.canvas.id);
    else clearError();
    setOpen(next);
    void loaded.reload();
  };
  const startCreating = () => {
    clearError();
    setNewTitle("");
  };
  const create = () => {
    const title = newTitle?.trim();
    if (!title) return;
    asked.current = "create";
    void write(
      "create",
      () => createCanvas(channelSlug, title),
      (canvas) => {
        setNewTitle(null);
        if (asked.current === "create") show({ canvas });
        else void loaded.reload();
      },
    );
  };
  const openOne = ({ id }: Canvas) => {
    const fetch = () =>
      openCanvas(channelSlug, id).catch((failure: unknown) => {
        if (isGone(failure)) void loaded.reload({ quiet: true });
        throw failure;
      });
    asked.current = id;
    void write(id, fetch, (canvas) => {
      if (asked.current !== id) return;
      setLastId(id);
      setOpen({ canvas });
    });
  };
  const replace = (saved: Canvas) => {
    loaded.change((canvases) => canvases.map((canvas) => (canvas.id === saved.id ? saved : canvas)));
    setOpen((now) => (now?.canvas.id === saved.id ? { ...now, canvas: saved } : now));
  };

  if (open)
    return (
      <CanvasDetail
        key={open.canvas.id}
        channelSlug={channelSlug}
        {...open}
        resolveActor={resolveActor}
        onBack={() => show(null)}
        onDelete={() => {
          loaded.change((all) => all.filter(({ id }) => id !== open.canvas.id));
          show(null);
        }}
        onSaved={replace}
        onSavedAnew={(canvas) => show({ canvas })}
        onShareToChannel={onShareToChannel}
      />
    );

  const canvases = loaded.value ?? [];
  // What the user wrote in a canvas that somebody has deleted is theirs all the same.
  const left = loaded.value
    ? draftedCanvases(channelSlug).filter(({ id }) => !canvases.some((one) => one.id === id))
    : [];
  const isNew = skin === "new";
  const creating = running("create");
  const row = (canvas: Canvas, isDeleted: boolean) => (
    <ShelfItem
      key={canvas.id}
      icon={FileText}
      title={canvas.title || "Untitled"}
      ref={canvas.id === lastId ? takeLostFocus : undefined}
      aria-busy={running(canvas.id) || undefined}
      onClick={() => (isDeleted ? show({ canvas, isDeleted }) : openOne(canvas))}
    >
      <span className="canvas-edited">
        {running(canvas.id) ? (
          "Loading…"
        ) : (
          <>
            {formatCanvasAge(canvas)} ·
            <LastEditor canvas={canvas} actor={resolveActor(canvas)} />
            {isDeleted && <span className="tone-attention">· deleted · unsaved draft</span>}
          </>
        )}
      </span>
    </ShelfItem>
  );
  const firstButton = (
    <Button disabled={creating} onClick={startCreating}>
      Create your first canvas
    </Button>
  );
  return (
    <ToolPage ref={takeLostFocus} tabIndex={-1} aria-label="Canvas">
      <ToolHead title="Canvas">
        <Button small icon={isNew ? Plus : undefined} disabled={creating} onClick={startCreating}>
          {isNew ? "New canvas" : "+ New canvas"}
        </Button>
      </ToolHead>
      {newTitle !== null && (
        <NewCanvas
          title={newTitle}
          busy={creating}
          onChange={setNewTitle}
          onCreate={create}
          onCancel={() => setNewTitle(null)}
        />
      )}
      {error && (
        <FieldNote error className="canvas-trouble">
          {error}
        </FieldNote>
      )}
      <ListStates
        loaded={loaded}
        isEmpty={canvases.length + left.length === 0}
        empty={
          isNew ? (
            <EmptyState icon={FileText} title="No canvases yet" action={firstButton}>
              Create one to draft docs, notes, or specs alongside the channel.
            </EmptyState>
          ) : (
            <EmptyState icon={FileText} action={firstButton}>
              No canvases yet. Create one to draft docs, notes, or specs alongside the channel.
            </EmptyState>
          )
        }
      >
        <Shelf>
          {left.map((canvas) => row(canvas, true))}
          {canvases.map((canvas) => row(canvas, false))}
        </Shelf>
      </ListStates>
    </ToolPage>
  );
}

interface NewCanvasProps {
  title: string;
  busy: boolean;
  onChange: (title: string) => void;
  onCreate: () => void;
  onCancel: () => void;
}

const takeFocus = (field: HTMLInputElement | null) => field?.focus();

function NewCanvas({ title, busy, onChange, onCreate, onCancel }: NewCanvasProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKeyEvent(event.nativeEvent) || (event.key !== "Escape" && event.key !== "Enter")) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Enter") onCreate();
    else if (!busy) onCancel();
  };
  return (
    <AddItem onSubmit={(event) => event.preventDefault()}>
      <Field
        ref={takeFocus}
        aria-label="Canvas title"
        placeholder="Canvas title…"
        maxLength={200}
        value={title}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <Button kind="primary" busy={busy} busyLabel="Creating…" disabled={!title.trim()} onClick={onCreate}>
        Create
      </Button>
      <Button kind="quiet" disabled={busy} onClick={onCancel}>
        Cancel
      </Button>
    </AddItem>
  );
}
