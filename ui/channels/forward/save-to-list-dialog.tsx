/*
 * Lets the user pick one of a channel's lists and adds the message to it as an item. The lists are
 * loaded by the channel's slug, and ListStates gets the loading state together with whether there
 * are any. The chosen id enables Save, which hands the shortened text to the write and then
 * reports and closes.
 */
import { Button, cutText, Dialog, DialogError, DialogLine, ListStates, Select, useLoaded, useWrites } from "@core";
import { ListPlus } from "lucide-react";
import { useState } from "react";
import { addItemFromMessage, CHANNEL_LISTS } from "../tools/lists";
import { QuotedMessage } from "./quoted-message";

/**
 * Limits only what is saved; the quote above the choice is given the whole message.
 */
const MAX_CONTENT = 500;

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
  const loaded = useLoaded(channelSlug, CHANNEL_LISTS);
  // Also empty while loading, which is why ListStates gets the loaded state too and not just
  // isEmpty.
  const lists = loaded.value ?? [];
  // The empty string means that no list is chosen, and keeps Save disabled.
  const [listId, setListId] = useState("");
  const writes = useWrites();
  const save = () => {
    const content = cutText(messageContent, MAX_CONTENT);
    void writes.write(
      "save",
      () => addItemFromMessage({ channelSlug, listId }, messageId, content),
      () => {
        // The caller hears of the saving before onClose may take the dialog away.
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
