/*
 * Lists the canvases of a channel, lets the user name a new one, and hands the one to be opened to
 * the parent. Canvases that are missing from the loaded list but still have a local draft stand
 * first and open from that draft; the others are fetched anew when pressed. Requests run through
 * `useWrites` under a key, which is the canvas's id or "create", so each row can show its own
 * progress. `asked` holds the key pressed last and decides whether an answer may still open its
 * canvas.
 */
import {
  Button,
  EmptyState,
  Field,
  FieldNote,
  isComposingKeyEvent,
  ListStates,
  type Loaded,
  takeLostFocus,
  useKeptText,
  useShownPart,
  useWrites,
} from "@core";
import { FileText, Plus } from "lucide-react";
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import type { Skin } from "../../record";
import { AddItem, Shelf, ShelfItem, ToolHead, ToolPage, useToolFocus } from "../frame";
import { type Canvas, createCanvas, isGone, openCanvas } from "./canvas";
import { draftedCanvases } from "./canvas-draft";
import { type Actor, formatCanvasAge, LastEditor } from "./last-editor";

export interface OpenCanvas {
  canvas: Canvas;
  /** Somebody has deleted it, and the user still has a text of it. */
  isDeleted?: boolean;
}

export interface CanvasListProps {
  channelSlug: string;
  skin: Skin;
  loaded: Loaded<Canvas[]>;
  /** The canvas that was open last takes the focus back. */
  lastId: string;
  resolveActor: (canvas: Canvas) => Actor;
  onOpen: (next: OpenCanvas) => void;
}

export function CanvasList({ channelSlug, skin, loaded, lastId, resolveActor, onOpen }: CanvasListProps) {
  const { error, running, write, clearError } = useWrites();
  const [isNaming, setNaming] = useState(false);
  // Kept per channel and beyond unmounting: after a failed creation the title is there again when
  // the form is next opened. Success and "Cancel" both clear it.
  const [newTitle, setNewTitle, endTitle] = useKeptText(`new-canvas:${channelSlug}`);
  const page = useToolFocus();
  // React attaches the refs of the rows before it runs this effect, so the row with `lastId` has
  // its turn before the page as a whole.
  useLayoutEffect(() => takeLostFocus(page.current), [page]);

  /** What was pressed last: a canvas that comes late doesn't take the place of another. */
  const asked = useRef("");
  // If "Plan" is pressed and then "Notes", the late answer for "Plan" finds the id of "Notes" in
  // `asked`. It only reloads the list, which also brings in a canvas that was created in the
  // meantime.
  const open = (key: string, next: OpenCanvas) => {
    if (asked.current === key) onOpen(next);
    else void loaded.reload();
  };
  const startCreating = () => {
    clearError();
    setNaming(true);
  };
  // Enter gets here even while the button is disabled, so a title of nothing but blanks is turned
  // away here as well.
  const create = () => {
    const title = newTitle.trim();
    if (!title) return;
    asked.current = "create";
    void write(
      "create",
      () => createCanvas(channelSlug, title),
      (canvas) => {
        // Only a success closes the form and forgets the title. After a failure both stay for
        // another try.
        setNaming(false);
        endTitle();
        open("create", { canvas });
      },
    );
  };
  const openOne = (canvas: Canvas, isDeleted: boolean) => {
    const { id } = canvas;
    asked.current = id;
    // No request, because the server no longer has this canvas. What is passed on is the copy that
    // the draft was begun from.
    if (isDeleted) return onOpen({ canvas, isDeleted });
    // The entry in the list may lack its content, so the canvas is fetched before it is opened.
    const fetch = () =>
      openCanvas(channelSlug, id).catch((failure: unknown) => {
        // The row is out of date, so the list loads again without a fuss. The error is still
        // thrown on, as `write` has to learn of the failure.
        if (isGone(failure)) void loaded.reload({ quiet: true });
        throw failure;
      });
    void write(id, fetch, (found) => open(id, { canvas: found }));
  };

  // While nothing is loaded this is empty, but `left` checks `loaded.value` itself. Otherwise
  // every canvas with a draft would pass for deleted during loading.
  const canvases = loaded.value ?? [];
  // What the user wrote in a canvas that somebody has deleted is theirs all the same.
  const left = loaded.value
    ? draftedCanvases(channelSlug).filter(({ id }) => !canvases.some((one) => one.id === id))
    : [];
  // The one that was open stands there to take the focus.
  const { shown, end } = useShownPart(canvases.length, canvases.findIndex(({ id }) => id === lastId) + 1);
  const isNew = skin === "new";
  const creating = running("create");
  // Serves both groups. Their keys can't collide, since `left` holds only ids that `canvases`
  // lacks.
  const row = (canvas: Canvas, isDeleted: boolean) => (
    <ShelfItem
      key={canvas.id}
      icon={FileText}
      title={canvas.title || "Untitled"}
      ref={canvas.id === lastId ? takeLostFocus : undefined}
      aria-busy={running(canvas.id) || undefined}
      onClick={() => openOne(canvas, isDeleted)}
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
  // The form and the error stand outside `ListStates`, so they are there whatever state the list
  // is in. Drafts of deleted canvases count as content: with one of them and no stored canvas, the
  // shelf is shown and not the empty state.
  return (
    <ToolPage ref={page} tabIndex={-1} aria-label="Canvas">
      <ToolHead title="Canvas">
        <Button small icon={isNew ? Plus : undefined} disabled={creating} onClick={startCreating}>
          {isNew ? "New canvas" : "+ New canvas"}
        </Button>
      </ToolHead>
      {isNaming && (
        <NewCanvas
          title={newTitle}
          busy={creating}
          onChange={setNewTitle}
          onCreate={create}
          onCancel={() => {
            setNaming(false);
            // Leaving the page keeps the title, cancelling doesn't.
            setNewTitle("");
          }}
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
          {canvases.slice(0, shown).map((canvas) => row(canvas, false))}
          {end}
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

/**
 * Defined outside the component so that it stays the same function. React would call a new one
 * after each render and pull the focus back into the field.
 */
const takeFocus = (field: HTMLInputElement | null) => field?.focus();

function NewCanvas({ title, busy, onChange, onCreate, onCancel }: NewCanvasProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    // An Enter that only ends the composing of a character, as in Japanese input, must not create
    // anything.
    if (isComposingKeyEvent(event.nativeEvent) || (event.key !== "Escape" && event.key !== "Enter")) return;
    event.preventDefault();
    // Keeps both keys from handlers further out, so Escape closes only this form.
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
