/*
 * Lists a channel's digests and lets the user ask for a new one. The list is fetched by path; a
 * request for a digest goes out through the parent, and its result is noticed when `latestDigest`
 * changes. That one change both reloads the list and ends the busy state of the button, so the
 * parent must pass a different value for each digest that arrives. `DigestView` then draws a
 * digest with its long parts cut short.
 */
import {
  Bones,
  Button,
  cutText,
  EmptyState,
  Icon,
  IconButton,
  ListStates,
  LOCAL_DATE,
  requestJson,
  Select,
  safePath,
  timeText,
  useLoaded,
} from "@core";
import { CircleCheck, CirclePlus, type LucideIcon, MessageSquare, Newspaper, RefreshCw, Users } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { type ChannelDigest, DIGEST_WINDOWS, type DigestWindow, parseDigests } from "./channel-digest";
import "./search.css";

/**
 * Limits for one digest: the length of an entry, the entries of a list, and the topics.
 */
const MAX_ENTRY = 200;
const MAX_ENTRIES = 5;
const MAX_TOPICS = 8;

export interface ChannelDigestsPanelProps {
  channelSlug: string;
  /** Tells whether the request went out. */
  onGenerateDigest: (hours: number) => Promise<boolean>;
  /** Changes with every digest that arrives. */
  latestDigest: unknown;
}

/** The channel's tab with summaries of what went on. */
export function ChannelDigestsPanel({ channelSlug, onGenerateDigest, latestDigest }: ChannelDigestsPanelProps) {
  const path = safePath`/api/channels/${channelSlug}/digests?limit=10`;
  // The parser runs inside the request, so `loaded.value` holds finished digests. The signal lets
  // the loader abort a request.
  const loaded = useLoaded(path, (_, signal) => requestJson(path, { signal, parse: parseDigests }));
  const { reload } = loaded;
  // The digest that the list has already accounted for. It starts as the current one, so mounting
  // does not load twice.
  const listed = useRef(latestDigest);
  useEffect(() => {
    // The comparison is needed because the effect also runs when `reload` changes, which is no new
    // digest.
    if (latestDigest !== listed.current) void reload();
    listed.current = latestDigest;
  }, [latestDigest, reload]);
  // Undefined until the first load is done; `ListStates` is given `loaded` too, so it can tell
  // that from an empty list.
  const digests = loaded.value ?? [];
  // Kept as the option's text and made a number when the request is sent: "24" becomes 24.
  const [hours, setHours] = useState<DigestWindow>("24");
  // A digest is on its way until another one than the last has come.
  const [asked, setAsked] = useState<{ last: unknown } | null>(null);
  // Worked out from the two values, so no effect has to reset it. Asked while A is the latest, it
  // is true until B arrives, whoever caused B.
  const isGenerating = asked !== null && asked.last === latestDigest;
  const generate = async () => {
    // Set before the wait, so the button is busy at once and the digest to compare with is the one
    // from the time of the click.
    setAsked({ last: latestDigest });
    // When no request went out, no digest will come to end the busy state, so it is ended here.
    if (!(await onGenerateDigest(Number(hours)))) setAsked(null);
  };
  return (
    <div className="scroll collection">
      <header className="collection-find">
        <h2 className="grow strong">Channel Digests</h2>
        <Select fit aria-label="Time" options={DIGEST_WINDOWS} value={hours} onChange={setHours} />
        <Button busy={isGenerating} onClick={generate}>
          Generate Digest
        </Button>
        <IconButton icon={RefreshCw} label="Refresh" busy={loaded.loading} onClick={() => void reload()} />
      </header>
      <ListStates
        loaded={loaded}
        isEmpty={digests.length === 0}
        bones={<Bones shape="messages" />}
        empty={
          <EmptyState icon={Newspaper}>No digests yet. Generate one to see a summary of channel activity.</EmptyState>
        }
      >
        {digests.map((digest) => (
          <DigestView key={digest.id} digest={digest} />
        ))}
      </ListStates>
    </div>
  );
}

/**
 * Icon, number and word for each figure. The word also serves as the key, so it must stay unique;
 * figures of zero are left out when drawn.
 */
const countsOf = (digest: ChannelDigest): readonly [LucideIcon, number, string][] => [
  [MessageSquare, digest.message_count, "msgs"],
  [Users, digest.active_users, "users"],
  [CircleCheck, digest.tasks_completed, "done"],
  [CirclePlus, digest.tasks_created, "new"],
];

/**
 * Shows the first five entries. The position is the key because two entries may have the same
 * text.
 */
const Entries = ({ entries }: { entries: readonly string[] }) => (
  <ul className="digest-list">
    {entries.slice(0, MAX_ENTRIES).map((entry, place) => (
      <li key={place}>{cutText(entry, MAX_ENTRY)}</li>
    ))}
  </ul>
);

/**
 * Empty parts disappear: without decisions there is no heading for them, and without topics no
 * chips. Of 12 topics the first 8 are shown. The type gets a capital, "daily" becoming "Daily",
 * and an empty type stays empty.
 */
function DigestView({ digest }: { digest: ChannelDigest }) {
  const { digest_type: type, period_start, period_end, summary, highlights, decisions, topics } = digest;
  return (
    <article className="item digest">
      <span className="mark">
        <Icon icon={Newspaper} />
      </span>
      <div className="item-body">
        <h3 className="item-line">
          <span className="strong">{`${timeText(LOCAL_DATE, period_start)} - ${timeText(LOCAL_DATE, period_end)}`}</span>
          <span className="meta">{type.charAt(0).toUpperCase() + type.slice(1)}</span>
        </h3>
        <p className="text">{summary}</p>
        <p className="facts">
          {countsOf(digest).map(
            ([icon, count, word]) =>
              count > 0 && (
                <span key={word}>
                  <Icon icon={icon} size="sm" />
                  {count} {word}
                </span>
              ),
          )}
        </p>
        {highlights.length > 0 && <Entries entries={highlights} />}
        {decisions.length > 0 && (
          <>
            <h4 className="meta">Decisions:</h4>
            <Entries entries={decisions} />
          </>
        )}
        {topics.length > 0 && (
          <p className="digest-topics">
            {topics.slice(0, MAX_TOPICS).map(({ word, count }, place) => (
              <span key={place} className="chip">{`${word} (${count})`}</span>
            ))}
          </p>
        )}
      </div>
    </article>
  );
}
