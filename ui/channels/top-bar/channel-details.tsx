/*
 * Joins what the view hands over with what the top bar knows and passes both to the details
 * dialog. It adds the actions that reach beyond the dialog: archiving, asking an agent in the
 * channel and opening an agent's chat.
 */
import { archiveChannel, ChannelDetailsDialog, type DetailsTab } from "../details";
import { mentionDraft, queueChannelDraft } from "../drafts";
import { tellChannelLeft } from "../realtime";
import type { Channel, ChannelMember, ChannelUser } from "../record";

/** What the view hands over for the details dialog. */
export interface ChannelDetailsBundle {
  onMembersChange: (members: ChannelMember[]) => void;
  currentUser: ChannelUser | null;
  onlineUserIds: ReadonlySet<string>;
  workingAgentSlugs: ReadonlySet<string>;
  waitingAgentSlugs: ReadonlySet<string>;
  /** Opens an agent's chat by its slug. */
  onOpenAgent?: (slug: string) => void;
}

export interface ChannelDetailsProps {
  bundle: ChannelDetailsBundle;
  channel: Channel;
  members: ChannelMember[];
  topic: string;
  onSaveTopic: (text: string) => Promise<void>;
  isMember: boolean;
  initialTab: DetailsTab;
  returnFocusTo: HTMLElement | null;
  onShowMessages: () => void;
  onLeave?: () => Promise<void>;
  onClose: () => void;
}

/** The details dialog of the channel on screen. */
export function ChannelDetails({ bundle, onShowMessages, ...dialog }: ChannelDetailsProps) {
  // Taken out because the dialog gets openChat instead, and only if the view gave a handler.
  const { onOpenAgent, ...common } = bundle;
  const { channel, onClose } = dialog;
  const archive = async () => {
    await archiveChannel(channel.slug);
    // Runs only once archiving has succeeded; a failure is thrown on to the dialog, and the
    // channel is not reported as left.
    await tellChannelLeft(channel.slug);
  };
  // Switches to the messages, where the queued mention belongs, before the dialog closes.
  const askAgent = ({ slug }: ChannelMember) => {
    onShowMessages();
    queueChannelDraft(channel.slug, mentionDraft(slug));
    onClose();
  };
  const openChat = ({ slug }: ChannelMember) => {
    onClose();
    onOpenAgent?.(slug);
  };
  return (
    <ChannelDetailsDialog
      {...common}
      {...dialog}
      onArchive={archive}
      onAskAgent={askAgent}
      onOpenAgentChat={onOpenAgent && openChat}
    />
  );
}
