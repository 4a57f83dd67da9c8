/*
 * Shows the dialog that creates a channel and keeps its unsent fields, so that they survive a
 * remount. The form trims the fields, posts them, and passes the parsed channel to onCreated.
 * Cancel and the dialog's own closing share one handler, which drops the kept fields before it
 * tells the parent.
 */
import {
  Button,
  Checkbox,
  Dialog,
  dropKeptText,
  Field,
  FieldNote,
  keepComposedEnter,
  Labelled,
  recordOf,
  requestJson,
  TextArea,
  useKeptTexts,
  useLayerClose,
  useWrites,
} from "@core";
import { Hash } from "lucide-react";
import type { FormEvent } from "react";
import { isChannel, type ListedChannel } from "../../../channels";

export interface CreateChannelModalProps {
  onClose: () => void;
  onCreated: (channel: ListedChannel) => void;
}

function parseCreated(answer: unknown): ListedChannel {
  const { channel } = recordOf(answer);
  // Throwing here keeps an answer of the wrong shape from reaching onCreated as a channel.
  if (!isChannel(channel)) throw new Error("The engine made no channel");
  return channel;
}

/**
 * The form keeps its fields under this key and close drops them by it. With two different keys, a
 * cancelled draft would come back.
 */
const NAME = "new-channel";
/**
 * The fields are kept as texts, so the checkbox is one too: "private" when ticked, empty when not.
 */
const EMPTY = { name: "", description: "", access: "" };

export function CreateChannelModal({ onClose, onCreated }: CreateChannelModalProps) {
  const close = () => {
    dropKeptText(NAME);
    onClose();
  };
  return (
    <Dialog icon={Hash} title="Create Channel" onClose={close}>
      <ChannelForm onClose={close} onCreated={onCreated} />
    </Dialog>
  );
}

function ChannelForm({ onClose, onCreated }: CreateChannelModalProps) {
  const { fields, field, change } = useKeptTexts(NAME, EMPTY);
  const isPrivate = fields.access === "private";
  const layer = useLayerClose();
  const { error, running, write } = useWrites();
  const isCreating = running("create");
  // Spreading an empty string adds nothing, so a blank description is left out of the request: the
  // name " team " with the description "  " sends { name: "team", is_private: false }.
  const channel = {
    name: fields.name.trim(),
    ...(fields.description.trim() && { description: fields.description.trim() }),
    is_private: isPrivate,
  };

  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault();
    // A name of only spaces is trimmed to nothing and isn't sent; the submit button is disabled by
    // the same test.
    if (!channel.name) return;
    const create = () =>
      requestJson("/api/channels", { method: "POST", makesOne: true, json: channel, parse: parseCreated });
    void write("create", create, (created) => {
      // The new channel's message box takes the focus, not the button that opened this.
      layer.close(false);
      onCreated(created);
    });
  };

  return (
    <form onSubmit={submit} onKeyDown={keepComposedEnter}>
      <div className="dialog-fields">
        <Labelled label="Channel name">
          <Field placeholder="e.g. product-team" autoComplete="off" data-autofocus="" {...field("name")} />
        </Labelled>
        <Labelled label="Description (optional)">
          <TextArea rows={2} placeholder="What is this channel for?" {...field("description")} />
        </Labelled>
        <Checkbox checked={isPrivate} onChange={(on) => change({ access: on ? "private" : "" })}>
          Private channel (invite only)
        </Checkbox>
        {error && <FieldNote error>{error}</FieldNote>}
      </div>
      <div className="dialog-acts">
        <Button onClick={onClose}>Cancel</Button>
        <Button kind="primary" type="submit" busy={isCreating} disabled={!channel.name}>
          {isCreating ? "Creating..." : "Create Channel"}
        </Button>
      </div>
    </form>
  );
}
