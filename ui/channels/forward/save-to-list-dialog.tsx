import {
  Button,
  cutText,
  Dialog,
  DialogError,
  DialogLine,
  ListStates,
  RequestError,
  requestJson,
  Select,
  useLoaded,
  useWrites,
} from "@core";
import { ListPlus } from "lucide-react";
import { useState } from "react";
import { z } from "zod";
import { inOurWords } from "../members/in-our-words";
import { QuotedMessage } from "./quoted-message";

const MAX_CONTENT = 500;

const channelLists = z.object({
  lists: z.array(z.object({ id: z.string(), name: z.string(), icon: z.string().nullish().catch(null) })),
});

export interface SaveToListDialogProps {
  channelSlug: string;
  messageId: string;
  messageContent: string;
  onClose: () => void;
  onSaved?: () => void;
}

/** Copies a message into one of the channel's lists. */
export function SaveToListDialog(props: SaveToListDialogProps) {
  const { channelSlug, messageId, messageContent, onClose, onSaved } = props;
  const path = `/api/channels/${encodeURIComponent(channelSlug)}/lists`;
  const loaded = useLoaded(path, (_, signal) =>
    requestJson(path, {
      signal,
      failure: "The lists of this channel could not be loaded.",
      parse: (answer) => channelLists.parse(answer).lists,
    }),
  );
  const lists = loaded.value ?? [];
  const [listId, setListId] = useState("");
  const writes = useWrites();
  const save = () => {
    const json = { messageId, messageContent: cutText(messageContent, MAX_CONTENT) };
    const itemPath = `${path}/${encodeURIComponent(listId)}/items/from-message`;
    void writes.write(
      "save",
      () =>
        requestJson(itemPath, { method: "POST", json }).catch((failure: unknown) => {
          const isAnswered = failure instanceof RequestError && failure.status !== undefined;
          throw isAnswered ? inOurWords(failure, () => "Failed to save") : new Error("Network error");
        }),
      () => {
        onSaved?.();
        onClose();
      },
    );
  };
  return (
    <Dialog icon={ListPlus} title="Save to List" onClose={onClose}>
      <QuotedMessage>{messageContent}</QuotedMessage>
      <ListStates
        loaded={loaded}
        isEmpty={lists.length === 0}
        empty={<p className="dialog-words meta">No lists in this channel yet.</p>}
        bones={<p className="dialog-words meta">Loading...</p>}
      >
        <DialogLine>
          <Select
            aria-label="List"
            placeholder="Select a list..."
            options={lists.map(({ id, name, icon }) => ({ value: id, label: icon ? `${icon} ${name}` : name }))}
            value={listId}
            onChange={setListId}
          />
        </DialogLine>
      </ListStates>
      <DialogError>{writes.error}</DialogError>
      <div className="dialog-acts">
        <Button data-autofocus onClick={onClose}>
          Cancel
        </Button>
        <Button kind="primary" disabled={!listId} busy={writes.running("save")} busyLabel="Saving..." onClick={save}>
          Save
        </Button>
      </div>
    </Dialog>
  );
}
