/*
 * Draws the message column of a channel from the one screen object its caller hands in. Somebody
 * the channel is closed to gets a notice in place of the list, and below that comes either the
 * composer or the prompt to join. No state is kept here: history, live events and read marks come
 * from the screen and go down as props. Two bundles of handlers, one for the new skin and one for
 * those who joined, are spread into the list where they apply.
 */
import { EmptyState, takeLostFocus } from "@core";
import { Lock } from "lucide-react";
import { memo } from "react";
import { MessageComposer } from "../composer";
import { JoinChannelPrompt } from "../join";
import { MessageList } from "../list";
import { isClosedToUser, isDirectMessage } from "../record";
import { AgentSessionCards } from "../tools/sessions";
import type { ChannelScreen } from "./use-channel-screen";

/** What agents write meanwhile must not slow the user's own typing. */
const Composer = memo(MessageComposer);

/** The messages of a channel and the box to write in. */
export function ChannelMessages({ screen }: { screen: ChannelScreen }) {
  const { channel, slug, skin, isNew, joined, realtime, history, detail, unread } = screen;
  // When `isNew` is false this is `false`, and spreading `false` into JSX adds no props at all.
  // The same trick serves `answers` below.
  const marks = isNew && {
    unreadFromId: unread.boundaryId,
    onMarkAsRead: unread.markAsRead,
    onMarkRead: unread.guardedMarkRead,
  };
  // The engine takes these from nobody else.
  const answers = joined && {
    onStopAgent: realtime.cancelAgentRun,
    onRespondToAskUser: realtime.respondToAskUser,
    onRespondToClaudePermission: realtime.respondToClaudePermission,
  };
  // Being closed and not being joined are separate questions: an open channel that was not joined
  // shows its messages, with the join prompt where the composer would be.
  return (
    <>
      {isClosedToUser(channel) ? (
        <div className="grow">
          <div ref={takeLostFocus} tabIndex={-1}>
            <EmptyState icon={Lock}>Only its members can read this channel.</EmptyState>
          </div>
        </div>
      ) : (
        <MessageList
          context={screen.context}
          messages={screen.shownMessages}
          historyLoaded={history.loaded}
          historyFailed={history.failed}
          onReloadHistory={history.reload}
          gaps={history.gaps}
          onLoadAround={history.loadAround}
          isDm={isDirectMessage(channel)}
          streamingAgents={realtime.streamingAgents}
          typingUsers={realtime.typingUsers}
          activeToolCalls={realtime.activeToolCalls}
          pendingAskUsers={realtime.pendingAskUsers}
          pendingPermissions={realtime.pendingPermissions}
          workingTurns={screen.turns}
          jumpRequest={screen.jumpRequest}
          onJumpUnresolved={screen.onJumpUnresolved}
          unreadSince={detail.lastReadAt}
          readMarkers={detail.readMarkers}
          onSeen={unread.noteSeen}
          {...marks}
          {...answers}
        />
      )}
      {joined && (
        <AgentSessionCards
          sessions={realtime.sessions}
          agents={screen.people.agentMembers}
          onOpenPanel={screen.openSession}
          {...screen.sessionActions}
        />
      )}
      {joined ? (
        <Composer {...screen.composer} skin={skin} draftKey={slug} onSend={screen.sendMessage} focusOnOpen />
      ) : (
        <JoinChannelPrompt channel={channel} skin={skin} />
      )}
    </>
  );
}
