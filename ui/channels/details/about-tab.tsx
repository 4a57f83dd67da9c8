/*
 * Shows the facts of one channel as a definition list, with the buttons to edit its topic, copy
 * its ID, leave it or archive it. The first, third and fourth of these go through a dialog, and
 * one piece of state says which dialog is open. Leaving and archiving run the caller's promise
 * first and report the channel as gone only once that has resolved. A direct message has neither
 * managers nor ways out here.
 */
import { Button, dateFormat, useCopied } from "@core";
import { Archive, LogOut } from "lucide-react";
import { type ReactNode, useState } from "react";
import { timestampMs } from "../files/engine-dates";
import { type Channel, type ChannelMember, isDirectMessage } from "../record";
import { DetailsConfirmDialog } from "./details-confirm-dialog";
import { EditTopicDialog } from "./edit-topic-dialog";

const CREATED = dateFormat("en-US", { year: "numeric", month: "short", day: "numeric" });

export interface AboutTabProps {
  channel: Channel & { created_at?: string | null };
  topic: string;
  members: readonly ChannelMember[];
  mayEdit: boolean;
  isMember: boolean;
  onSaveTopic: (text: string) => Promise<void>;
  /**
   * Without this callback the leave button isn't drawn, so a caller switches leaving off by
   * omitting it.
   */
  onLeave?: () => Promise<unknown>;
  onArchive?: () => Promise<unknown>;
  /** Closes the details, once the channel is gone. */
  onGone: () => void;
}

/**
 * Agents are passed over even when their role is admin. With the user admins Ana and Ben this
 * gives "Ana, Ben"; with none the join yields an empty string, which is falsy, so the fallback
 * text stands in.
 */
const managersOf = (members: readonly ChannelMember[]) =>
  members
    .filter((member) => member.member_type === "user" && member.role === "admin")
    .map(({ name }) => name)
    .join(", ") || "Workspace admins";

const Fact = ({ name, children, action }: { name: string; children: ReactNode; action?: ReactNode }) => (
  <div className="details-fact">
    <dt className="meta">{name}</dt>
    <dd className="grow">{children}</dd>
    {action}
  </div>
);

/** What a channel is for, who manages it, and the ways out of it. */
export function AboutTab(props: AboutTabProps) {
  const { channel, topic, members, mayEdit, isMember, onSaveTopic, onLeave, onArchive, onGone } = props;
  const { id, name } = channel;
  // A single value rather than three flags, so two dialogs can't be open at once; null means none.
  const [dialog, setDialog] = useState<"topic" | "leave" | "archive" | null>(null);
  const { copied, copy } = useCopied<"id">();
  const closeDialog = () => setDialog(null);
  const isDm = isDirectMessage(channel);
  // Both are needed: the right to edit and a callback that does the work.
  const canArchive = mayEdit && onArchive !== undefined;
  // The row below is drawn only for a number above 0, so a result of 0 or NaN drops the row
  // instead of printing a wrong date.
  const createdAt = timestampMs(channel.created_at);

  // The optional callbacks are checked again beside their dialogs, so a dialog vanishes if its
  // callback is withdrawn while it is open. A rejected leave or archive skips onGone and passes on
  // to the confirm dialog, which shows the error.
  return (
    <>
      <dl className="details-facts">
        <Fact
          name="Topic"
          action={
            mayEdit && (
              <Button small aria-label="Edit topic" onClick={() => setDialog("topic")}>
                Edit
              </Button>
            )
          }
        >
          {topic || <span className="faint">{mayEdit ? "Add a topic" : "No topic set"}</span>}
        </Fact>
        {!isDm && <Fact name="Managed by">{managersOf(members)}</Fact>}
        {createdAt > 0 && <Fact name="Created">{CREATED.format(createdAt)}</Fact>}
        <Fact
          name="Channel ID: "
          action={
            <Button small aria-label="Copy channel ID" onClick={() => copy("id", id)}>
              {copied ? "Copied" : "Copy"}
            </Button>
          }
        >
          <code className="mono">{id}</code>
        </Fact>
      </dl>
      {isMember && !isDm && (canArchive || onLeave) && (
        <div className="details-danger">
          {canArchive && (
            <Button kind="danger" icon={Archive} onClick={() => setDialog("archive")}>
              Archive channel
            </Button>
          )}
          {onLeave && (
            <Button kind="danger" icon={LogOut} onClick={() => setDialog("leave")}>
              Leave channel
            </Button>
          )}
        </div>
      )}
      {dialog === "topic" && <EditTopicDialog topic={topic} onSave={onSaveTopic} onClose={closeDialog} />}
      {dialog === "leave" && onLeave && (
        <DetailsConfirmDialog
          icon={LogOut}
          title={`Leave #${name}?`}
          message="You will no longer receive messages from this channel. You can rejoin if it is public or you are invited back."
          confirmLabel="Leave channel"
          onConfirm={() => onLeave().then(onGone)}
          onClose={closeDialog}
        />
      )}
      {dialog === "archive" && onArchive && (
        <DetailsConfirmDialog
          icon={Archive}
          title={`Archive #${name}?`}
          message="The channel is archived for everyone and drops out of the channel list. Its history is kept."
          confirmLabel="Archive channel"
          onConfirm={() => onArchive().then(onGone)}
          onClose={closeDialog}
        />
      )}
    </>
  );
}
