import {
  Avatar,
  Banner,
  Bones,
  Button,
  Dialog,
  DialogError,
  DialogLine,
  Icon,
  Row,
  SearchField,
  TextArea,
  useLoaded,
  useWrites,
} from "@core";
import { Check, Forward, Hash, Lock, PencilLine } from "lucide-react";
import { useEffect, useState } from "react";
import { sendElsewhere } from "../realtime/send-elsewhere";
import type { ChannelMessage } from "../record";
import { type ForwardDestination, findDestinations, loadForwardDestinations } from "./forward-destinations";
import { forwardedText, quotableText } from "./forwarded-text";
import { QuotedMessage } from "./quoted-message";
import "./forward.css";

const CLOSE_AFTER_MS = 1100;

export interface ForwardMessageDialogProps {
  message: Pick<ChannelMessage, "content" | "authorName">;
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
  const [note, setNote] = useState("");
  const [chosen, setChosen] = useState<ForwardDestination | null>(null);
  const [outcome, setOutcome] = useState<string | null>(null);
  const writes = useWrites();
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(onClose, CLOSE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [outcome, onClose]);

  const forward = (destination: ForwardDestination) => {
    const source = destinations?.find(({ slug }) => slug === sourceChannelSlug);
    const channel = source?.isDm ? null : sourceChannelName || sourceChannelSlug;
    const text = forwardedText({ ...message, channel, note });
    void writes.write(
      "forward",
      () => sendElsewhere(destination.slug, text),
      (state) => {
        onForwarded?.(destination.name);
        setOutcome(`Forwarded to ${destination.name}${state === "sent" ? "" : " (will send when reconnected)"}`);
      },
    );
  };
  const found = findDestinations(destinations ?? [], query);

  return (
    <Dialog icon={Forward} title="Forward message" onClose={onClose} className="forward-dialog">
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
          data-autofocus
        />
      </DialogLine>
      <div className="scroll forward-list">
        {!destinations && <Bones />}
        {found.map((destination) => (
          <Row
            key={destination.slug}
            mark={<DestinationMark destination={destination} />}
            label={destination.name}
            trailing={destination.isDm && <span className="meta">DM</span>}
            active={destination.slug === chosen?.slug}
            onClick={() => setChosen(destination)}
          />
        ))}
        {destinations && found.length === 0 && <p className="dialog-words meta">No destinations found</p>}
      </div>
      <DialogError>{writes.error}</DialogError>
      <div className="dialog-acts">
        <Button onClick={onClose}>Cancel</Button>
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

const DestinationMark = ({ destination: { isDm, isPrivate, id, name } }: { destination: ForwardDestination }) => (
  <span className="mark">
    {isDm ? <Avatar size="sm" id={id} name={name} /> : <Icon icon={isPrivate ? Lock : Hash} />}
  </span>
);
