/*
 * Draws what the user wrote, and lets them change it in place. The text is shown either as written
 * or, when it is an answer to an agent's question, under the question's title with the labels of
 * the chosen options. Editing swaps the words for `MessageEditor`, which reports each change
 * upwards, where it is kept under the message's id; saving hands the text to the thread, and
 * closing drops what was kept.
 */
import { Avatar, Button, getGateUser, IconButton, useKeptText } from "@core";
import { Pencil } from "lucide-react";
import { memo, useState } from "react";
import { readAskUserReply } from "../ask-user";
import { ImeGuardedComposerInput } from "../chat-composer";
import { type ChatThread, messageText, type ThreadMessage, useChatThread, useThreadState } from "../chat-thread";
import { askOf } from "../tool-calls";
import { BranchPicker, CopyLinkButton } from "./message-actions";

export const UserMessage = memo(function UserMessage({ message }: { message: ThreadMessage }) {
  // The empty string stands for nothing kept. A draft that equals the message is stored that way
  // too, so it does not reopen the editor on the next mount.
  const [kept, keep] = useKeptText(`edit:${message.id}`);
  const [editing, setEditing] = useState(kept !== "");
  // What was begun before a look elsewhere comes back without the focus: its writer may go on in the message box.
  const [isBack, setBack] = useState(editing);
  // Saving, cancelling and Escape all end here. Without clearing the kept text the next mount
  // would open the editor again, and without resetting `isBack` the next click on Edit would not
  // take the focus.
  const close = () => {
    keep("");
    setEditing(false);
    setBack(false);
  };
  const running = useThreadState((state) => state.running);
  const user = getGateUser();
  const name = user?.name || "You";
  const text = messageText(message);
  return (
    <article className="msg" data-message-id={message.id} aria-label={`Message from ${name}`}>
      <Avatar id={user?.id} name={name} />
      <div className="msg-body">
        <div className="msg-head">
          <span className="author">{name}</span>
        </div>
        {editing ? (
          <MessageEditor
            messageKey={message.key}
            text={kept || text}
            takesFocus={!isBack}
            onChange={(changed) => keep(changed === text ? "" : changed)}
            onClose={close}
          />
        ) : (
          <UserWords text={text} />
        )}
      </div>
      {!editing && (
        <div className="msg-tools">
          <IconButton icon={Pencil} label="Edit" disabled={running} onClick={() => setEditing(true)} />
          <CopyLinkButton messageId={message.id} />
          <BranchPicker messageKey={message.key} />
        </div>
      )}
    </article>
  );
});

/** The words of the option that was chosen, as long as the question stands in the thread. */
function answerLabel(thread: ChatThread, title: string, value: string): string {
  // Options are searched in the whole thread, since the question stands in a tool call of another
  // message than the answer.
  const parts = thread.state.getState().messages.flatMap((message) => message.parts);
  const asked = parts.map((part) => (part.type === "tool-call" ? askOf(part.result)?.payload : null));
  // When the same title was asked more than once, the latest question supplies the labels.
  const options = asked.findLast((payload) => payload?.title === title)?.options;
  // A line that matches no option, such as one in the user's own words, is shown as it is.
  return options?.find((option) => option.value === value)?.label ?? value;
}

/** An answer to a question is sent in a form for agents, and shown in words. */
function UserWords({ text }: { text: string }) {
  const thread = useChatThread();
  // Null for a text that is no such answer; it is then shown unchanged.
  const answer = readAskUserReply(text);
  if (!answer) {
    return (
      <div className="text">
        <p className="as-written">{text}</p>
      </div>
    );
  }
  return (
    <>
      <div className="meta">{answer.title}</div>
      <div className="text">
        <p className="as-written">{answer.lines.map((line) => answerLabel(thread, answer.title, line)).join("\n")}</p>
      </div>
    </>
  );
}

interface MessageEditorProps {
  messageKey: string;
  text: string;
  takesFocus: boolean;
  /** Hears of each change, to have it again after a look elsewhere. */
  onChange: (text: string) => void;
  /**
   * Also runs on saving, not only when the edit is given up.
   */
  onClose: () => void;
}

/** The changed text is asked again, in a branch of its own. */
function MessageEditor({ messageKey, text, takesFocus, onChange, onClose }: MessageEditorProps) {
  const thread = useChatThread();
  const running = useThreadState((state) => state.running);
  // The text only seeds the draft on mount; from then on the draft leads, though the parent passes
  // each kept change back in as `text`.
  const [draft, setDraft] = useState(text);
  const canSave = !running && draft.trim() !== "";
  const save = () => {
    // The input's `onSend` comes here without passing the disabled button, so the condition is
    // checked again.
    if (!canSave) return;
    // Closing first clears the kept text; the draft is still held by this closure and reaches the
    // thread whole.
    onClose();
    thread.edit(messageKey, draft);
  };
  return (
    <div className="msg-editor">
      <ImeGuardedComposerInput
        className="field edit-box"
        aria-label="Edit message"
        value={draft}
        takesFocus={takesFocus}
        onValueChange={(changed) => {
          setDraft(changed);
          onChange(changed);
        }}
        onSend={save}
        onEscape={onClose}
      />
      <div className="acts">
        <Button kind="primary" small disabled={!canSave} onClick={save}>
          Save
        </Button>
        <Button small onClick={onClose}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
