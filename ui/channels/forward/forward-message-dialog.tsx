/*
 * Lets the user pick one destination, add a note and send a quoted copy of a message there. The
 * loaded destinations pass through the search to the rows, and the choice is kept as a slug that
 * is looked up again among the found rows on each render. Mouse and keyboard set the same choice
 * and end in the same sending step. A finished write sets the outcome, which shows the banner,
 * blocks another send and starts the timer that closes the dialog.
 */
import {
  Avatar,
  Banner,
  Bones,
  Button,
  Dialog,
  DialogError,
  DialogLine,
  dropKeptText,
  Icon,
  isComposingKeyEvent,
  moveSelectionByKey,
  Row,
  SearchField,
  ShownPart,
  TextArea,
  useKeptText,
  useLoaded,
  useWrites,
} from "@core";
import { Check, Forward, Hash, Lock, PencilLine } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { sendElsewhere } from "../realtime/send-elsewhere";
import type { ChannelMessage } from "../record";
import { type ForwardDestination, findDestinations, loadForwardDestinations } from "./forward-destinations";
import { forwardedText, quotableText } from "./forwarded-text";
import { QuotedMessage } from "./quoted-message";
import "./forward.css";

/**
 * Leaves the banner on screen for 1.1 seconds.
 */
const CLOSE_AFTER_MS = 1100;

export interface ForwardMessageDialogProps {
  message: Pick<ChannelMessage, "id" | "content" | "authorName">;
  sourceChannelSlug: string;
  sourceChannelName?: string;
  onClose: () => void;
  /** Hears the name of where the message went. */
  onForwarded?: (name: string) => void;
}

/** Posts a quoted copy of a message into another channel or a direct message. */
export function ForwardMessageDialog(props: ForwardMessageDialogProps) {
  const { message, sourceChannelSlug, sourceChannelName, onClose, onForwarded } = props;
  const { value: destinations } = useLoaded("destinations", loadForwardDestinations);
  const [query, setQuery] = useState("");
  // The message's id is part of the key, so that the note for one message does not turn up under
  // another.
  const keptAs = `forward:${message.id}`;
  const [note, setNote, endNote] = useKeptText(keptAs);
  // Cancel and the dialog's own closing both come through here and discard the note. The timer
  // after a success calls onClose directly, as endNote has run by then.
  const giveUp = () => {
    dropKeptText(keptAs);
    onClose();
  };
  const [chosenSlug, setChosenSlug] = useState<string | null>(null);
  const [outcome, setOutcome] = useState<string | null>(null);
  const writes = useWrites();
  // The cleanup stops the timer if the dialog goes away first. As onClose is a dependency, a
  // parent that passes a new function starts the wait anew.
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(onClose, CLOSE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [outcome, onClose]);

  const forward = (destination: ForwardDestination) => {
    // The list tells whether the source is a direct message, whose name is then withheld from the
    // quote. A source that is not in the list counts as a channel.
    const source = destinations?.find(({ slug }) => slug === sourceChannelSlug);
    const channel = source?.isDm ? null : sourceChannelName || sourceChannelSlug;
    const text = forwardedText({ ...message, channel, note });
    void writes.write(
      "forward",
      () => sendElsewhere(destination.slug, text),
      (state) => {
        endNote();
        onForwarded?.(destination.name);
        // Any state but "sent" is worded as still waiting for the connection.
        setOutcome(`Forwarded to ${destination.name}${state === "sent" ? "" : " (will send when reconnected)"}`);
      },
    );
  };
  const list = useRef<HTMLDivElement>(null);
  // Runs after the render that marks the new row, so that the query finds it. With "nearest", a
  // row already in view does not move.
  useEffect(() => {
    if (chosenSlug) list.current?.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
  }, [chosenSlug]);
  const found = findDestinations(destinations ?? [], query);
  /** Nothing goes to a place that the search has hidden meanwhile. */
  const chosen = found.find(({ slug }) => slug === chosenSlug);
  // Enter does not go through the button, so it needs its own guard against a second send, both
  // during the write and while the banner shows.
  const canForward = outcome === null && !writes.running();
  /** The arrows choose, and Enter too as long as nothing is chosen. */
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter that confirms an input method's composition belongs to the text, and so do all keys
    // not listed here.
    if (!["ArrowDown", "ArrowUp", "Enter"].includes(event.key) || isComposingKeyEvent(event.nativeEvent)) return;
    event.preventDefault();
    if (event.key !== "Enter" || !chosen) {
      const slugs = found.map(({ slug }) => slug);
      // Enter without a choice acts like the down arrow. A hidden choice counts as none, so the
      // selection starts over from null within the found slugs.
      setChosenSlug(moveSelectionByKey(slugs, chosen?.slug ?? null, event.key === "ArrowUp" ? "ArrowUp" : "ArrowDown"));
    } else if (canForward) forward(chosen);
  };

  return (
    <Dialog icon={Forward} title="Forward message" onClose={giveUp} className="forward-dialog">
      {outcome && <Banner icon={Check}>{outcome}</Banner>}
      <DialogLine icon={PencilLine}>
        <TextArea
          rows={2}
          aria-label="Note"
          placeholder="Add a note (optional)…"
          value={note}
          onChange={(event) => setNote(event.target.value)}
        />
      </DialogLine>
      <QuotedMessage author={message.authorName}>{quotableText(message.content) || "(no content)"}</QuotedMessage>
      <DialogLine>
        <SearchField
          label="Search channels or recipients"
          placeholder="Search channels or recipients…"
          value={query}
          onChange={setQuery}
          onKeyDown={onKeyDown}
          data-autofocus
        />
      </DialogLine>
      <div ref={list} className="scroll forward-list">
        {!destinations && <Bones />}
        <ShownPart of={found} least={chosen && found.indexOf(chosen) + 1}>
          {(destination) => (
            <Row
              key={destination.slug}
              mark={<DestinationMark destination={destination} />}
              label={destination.name}
              trailing={destination.isDm && <span className="meta">DM</span>}
              active={destination === chosen}
              onClick={() => setChosenSlug(destination.slug)}
            />
          )}
        </ShownPart>
        {destinations && found.length === 0 && <p className="dialog-words meta">No destinations found</p>}
      </div>
      <DialogError>{writes.error}</DialogError>
      <div className="dialog-acts">
        <Button onClick={giveUp}>Cancel</Button>
        <Button
          kind="primary"
          disabled={!chosen || outcome !== null}
          busy={writes.running()}
          busyLabel="Sending…"
          onClick={() => chosen && forward(chosen)}
        >
          Forward
        </Button>
      </div>
    </Dialog>
  );
}

/**
 * For a direct message, id is the other person's where the server gives it, so the avatar is
 * coloured by the person and not by the conversation.
 */
const DestinationMark = ({ destination: { isDm, isPrivate, id, name } }: { destination: ForwardDestination }) => (
  <span className="mark">
    {isDm ? <Avatar size="sm" id={id} name={name} /> : <Icon icon={isPrivate ? Lock : Hash} />}
  </span>
);
