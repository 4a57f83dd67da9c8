/*
 * Shows a channel's memory entries by category and lets people filter, add, edit, delete and prune
 * them. The loaded entries are grouped, and the groups are cut to the part shown so far. One form
 * at most is open, for a new entry or a known one, and an unsaved draft opens it again when the
 * tab is mounted. A deletion takes the entry out of the loaded list, while pruning and saving load
 * the list again.
 */
import {
  Banner,
  Button,
  Clamp,
  EmptyState,
  Icon,
  IconButton,
  ListStates,
  LOCAL_DATE,
  Select,
  SHORT_DAY_TIME,
  Tooltip,
  timeText,
  useLoaded,
  useShownPart,
  useWrites,
} from "@core";
import { Brain, Clock, Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { ToolPage, useChanges, useToolFocus } from "../frame";
import { draftedMemory } from "./memory-draft";
import {
  type ChannelMemoryEntry,
  deleteMemory,
  fetchMemory,
  groupMemory,
  type MemoryText,
  pruneMemory,
} from "./memory-entry";
import { CATEGORY_OPTIONS, MemoryForm } from "./memory-form";
import "./memory.css";

/**
 * `all` is not a category: `fetchMemory` leaves the filter out of the request for it.
 */
const FILTERS = [{ value: "all", label: "All Categories" }, ...CATEGORY_OPTIONS];

/**
 * Importance 5 is the lowest that `Weight` shows as `half`.
 */
const NEW_ENTRY: MemoryText = { category: "knowledge", key: "", content: "", importance: 5 };

export interface ChannelMemoryTabProps {
  channelSlug: string;
  /** Rises with each change of the memory. */
  changes?: number;
}

/** What a channel's people and agents remember of it. */
export function ChannelMemoryTab({ channelSlug: slug, changes = 0 }: ChannelMemoryTabProps) {
  const [category, setCategory] = useState("all");
  // The category is part of the request, so another choice fetches again instead of filtering what
  // is already here.
  const loaded = useLoaded({ slug, category }, fetchMemory, { owner: slug });
  const rows = useWrites();
  // Passed as a function, so that the stored drafts are read at the first render only.
  const [form, setForm] = useState(() => draftedMemory(slug));
  const region = useToolFocus();
  useChanges(changes, () => void loaded.reload({ quiet: true }));

  // The entry's id names the write, so `rows.running(entry.id)` marks just this card as busy.
  const remove = ({ id }: ChannelMemoryEntry) =>
    void rows.write(
      id,
      () => deleteMemory(slug, id),
      () => loaded.change((entries) => entries.filter((entry) => entry.id !== id)),
    );
  // Which entries go is not known here, so the list is loaded again rather than changed in place.
  const prune = () =>
    void rows.write(
      "prune",
      () => pruneMemory(slug),
      () => void loaded.reload(),
    );

  const entries = loaded.value ?? [];
  const { shown, end } = useShownPart(entries.length);
  // How many entries may still be drawn as the groups take theirs in turn. With 50 shown and
  // groups of 30, 40 and 10, the first draws 30, the second 20, and the third is left out.
  let left = shown;
  const groups = groupMemory(entries).flatMap((group) => {
    const part = group.entries.slice(0, left);
    left -= part.length;
    // `part` is what gets drawn, while the group's full `entries` stay for the count in its
    // heading.
    return part.length ? { ...group, part } : [];
  });
  return (
    <ToolPage ref={region}>
      <header className="memory-head">
        <Select fit aria-label="Category" options={FILTERS} value={category} onChange={setCategory} />
        <span className="meta grow">{loaded.value && `${entries.length} entries`}</span>
        <Tooltip label="Prune expired & low-importance entries">
          <Button kind="quiet" small busy={rows.running("prune")} onClick={prune}>
            Prune
          </Button>
        </Tooltip>
        <Button
          small
          icon={Plus}
          onClick={() => {
            // `form?.id` is undefined without a form, null for a new entry and a string for a
            // known one. So an open new form is left alone with what is written in it, and an open
            // edit gives way.
            if (form?.id !== null) setForm({ id: null, entry: NEW_ENTRY });
          }}
        >
          Add Entry
        </Button>
      </header>
      {form && (
        <MemoryForm
          key={form.id}
          slug={slug}
          open={form}
          onSaved={(isWhole) => {
            // Another form may have been opened before the save ended. The comparison closes only
            // the form that this callback was made for.
            if (isWhole) setForm((now) => (now === form ? null : now));
            void loaded.reload();
          }}
          onCancel={() => setForm(null)}
        />
      )}
      {rows.error && (
        <Banner tone="danger" onDismiss={rows.clearError}>
          {rows.error}
        </Banner>
      )}
      <ListStates
        loaded={loaded}
        isEmpty={entries.length === 0}
        empty={
          <EmptyState icon={Brain} title="No memory entries">
            Channel memory builds up as conversations happen.
            <br />
            Add entries manually or enable auto-update in Settings.
          </EmptyState>
        }
      >
        <div className="scroll memory">
          {groups.map((group) => (
            <section key={group.category.key}>
              <div className="rule">
                <span className="mark" aria-hidden="true">
                  {group.category.emoji}
                </span>
                <h2>
                  {group.category.label} ({group.entries.length})
                </h2>
              </div>
              {group.part.map((entry) => (
                <MemoryCard
                  key={entry.id}
                  entry={entry}
                  busy={rows.running(entry.id)}
                  onEdit={() => setForm({ id: entry.id, entry })}
                  onDelete={() => remove(entry)}
                />
              ))}
            </section>
          ))}
          {end}
        </div>
      </ListStates>
    </ToolPage>
  );
}

interface MemoryCardProps {
  entry: ChannelMemoryEntry;
  /**
   * True while a write for this entry runs, which also blocks editing it.
   */
  busy: boolean;
  onEdit: () => void;
  onDelete: () => void;
}

function MemoryCard({ entry, busy, onEdit, onDelete }: MemoryCardProps) {
  const { key, content, importance, updated_by_type, updated_at, expires_at } = entry;
  return (
    <article className="memory-entry">
      <header>
        <b className="bot cut">{key}</b>
        <Weight importance={importance} />
        <span className="row-acts">
          <IconButton icon={Pencil} size="sm" label="Edit" disabled={busy} onClick={onEdit} />
          <IconButton icon={Trash2} size="sm" label="Delete" busy={busy} onClick={onDelete} />
        </span>
      </header>
      <Clamp as="p">{content}</Clamp>
      <p className="facts">
        <span>by {updated_by_type || "system"}</span>
        <span>{timeText(SHORT_DAY_TIME, updated_at)}</span>
        {expires_at && (
          <span className="tone-attention">
            <Icon icon={Clock} size="sm" />
            expires {timeText(LOCAL_DATE, expires_at)}
          </span>
        )}
      </p>
    </article>
  );
}

/** A dot for each step of importance, the more the darker. */
function Weight({ importance }: { importance: number }) {
  // From 8 up is `full`, from 5 to below 8 is `half`, and the rest is `low`: 7 gives `half`.
  const weight = importance >= 8 ? "full" : importance >= 5 ? "half" : "low";
  // The dots have no text, so this names them for screen readers and on hover. It gives the number
  // as stored, while the dots stay between 0 and 10: 12 draws ten.
  const label = `Importance ${importance}`;
  return (
    <span className={`memory-weight ${weight}`} role="img" aria-label={label} title={label}>
      {Array.from({ length: Math.min(10, Math.max(0, importance)) }, (_, dot) => (
        <i key={dot} />
      ))}
    </span>
  );
}
