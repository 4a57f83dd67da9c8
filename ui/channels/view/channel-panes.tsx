/*
 * Decides which side panes stand beside the messages: thread, members, search, profile, artifact
 * or session. What is open comes from the screen and its `panes`, and the order of precedence is
 * worked out here on each render. An open artifact keeps the session, members and profile away,
 * while a thread is hidden instead of being removed. Panes report back through close and jump
 * callbacks, so the screen stays the owner of what is open.
 */
import { Activity } from "react";
import { ArtifactPanel } from "../../agents";
import { JoinChannelPrompt } from "../join";
import { ChannelMembersPanel, MemberProfilePanel } from "../members";
import { isDirectMessage } from "../record";
import { SearchSidePane } from "../search";
import { SidePaneFrame } from "../side-panes";
import { ThreadPanel } from "../thread";
import { SessionDetailsPanel } from "../tools/sessions";
import type { ChannelScreen } from "./use-channel-screen";

/** What stands beside the messages, or in their place where there is no room for both. */
export function ChannelPanes({ screen }: { screen: ChannelScreen }) {
  const { slug, isNew, realtime, history, people, panes, layout, artifact, detail, context, userId } = screen;
  // An artifact wins over a session. The screen's own session is not cleared by this, so it shows
  // again after the artifact is closed if the screen still holds it.
  const session = artifact ? null : screen.session;
  const { mode, replaced } = layout;
  // What was opened from a thread in a narrow window takes the thread's place.
  const showsThread = screen.showsThread && !(replaced && (artifact || session));
  // The pane remembers the message as it was when the thread was opened, so the live copy with the
  // same id is preferred. The remembered one serves when the live list does not hold it, as with a
  // message that is not loaded.
  const thread = panes.thread && (realtime.messages.find(({ id }) => id === panes.thread?.id) ?? panes.thread);
  const isDm = isDirectMessage(screen.channel);
  // Built before it is known whether it will be shown, because it goes to one of two places:
  // inside a frame in the new skin, or bare in the other. `embedded` tells the panel which.
  const members = (
    <ChannelMembersPanel
      channelSlug={slug}
      members={detail.members}
      onMembersChange={detail.setMembers}
      currentUserId={userId}
      // A direct message keeps its two people, whoever they are.
      currentUserRole={isDm ? "user" : (screen.currentUser?.role ?? "user")}
      onlineUserIds={people.onlineUserIds}
      workingAgentSlugs={people.workingAgentSlugs}
      waitingAgentSlugs={people.waitingAgentSlugs}
      embedded={isNew}
    />
  );
  const closeMembers = () => panes.close("members");
  // The slug of a direct message says nothing to people, and whose it is stands above.
  const place = isDm ? undefined : slug;

  // The thread sits in `Activity`, so hiding it keeps its state, such as a half-written reply,
  // where leaving it out would lose it. While hidden it is given "split", whatever the layout's
  // mode is. Members ask for `!panes.thread` and not for `!showsThread`, so they stay away even
  // while the thread is merely hidden.
  return (
    <>
      {thread && (
        <Activity mode={showsThread ? "visible" : "hidden"}>
          <ThreadPanel
            context={context}
            parentMessage={thread}
            place={place}
            jumpRequest={panes.reply}
            allMessages={realtime.messages}
            // It also rises when replies may have been missed, and no frame tells that one was pinned.
            version={screen.pinsVersion}
            onDeleted={realtime.noteDeleted}
            streamingAgents={realtime.streamingAgents}
            activeToolCalls={realtime.activeToolCalls}
            typingUsers={realtime.typingUsers}
            reactionsByMessage={realtime.reactionsByMessage}
            editsByMessage={realtime.editsByMessage}
            deletedIds={realtime.deletedIds}
            workingTurns={screen.turns}
            onStopAgent={screen.joined ? realtime.cancelAgentRun : undefined}
            composer={screen.composer}
            joinPrompt={screen.joined ? undefined : <JoinChannelPrompt channel={screen.channel} skin={screen.skin} />}
            onSendReply={(text, images, options) =>
              screen.sendMessage(text, images, thread.id, options?.alsoSendToChannel)
            }
            alsoSendSupported={history.alsoSendSupported}
            mode={showsThread ? mode : "split"}
            onClose={() => panes.close("thread")}
          />
        </Activity>
      )}
      {panes.has("members") &&
        !panes.thread &&
        !artifact &&
        (isNew ? (
          <SidePaneFrame title="Members" sub={place} label="Members" mode={mode} onClose={closeMembers}>
            {members}
          </SidePaneFrame>
        ) : (
          members
        ))}
      {isNew && (
        <SearchSidePane
          ctx={{
            top: panes.top,
            mode,
            slug,
            isDm,
            place: place ?? screen.channel.name,
            results: screen.search.results,
            resultQuery: screen.search.query,
            onSearch: realtime.search,
            // Closes by kind, as thread, members and profile do. Artifact and session are closed
            // through the screen instead.
            close: () => panes.close("search"),
            jump: screen.jump,
          }}
        />
      )}
      {isNew && panes.top?.kind === "profile" && !artifact && (
        <MemberProfilePanel
          target={panes.top}
          place={place}
          channelSlug={slug}
          currentUserId={userId}
          mode={mode}
          onClose={() => panes.close("profile")}
          onShowMessages={() => screen.openTab("messages")}
          onOpenAgent={screen.onOpenAgent}
        />
      )}
      {artifact && <ArtifactPanel artifact={artifact} mode={mode} onClose={screen.closeArtifact} />}
      {session && (
        <SessionDetailsPanel
          key={session.id}
          session={session}
          mode={isNew ? mode : "split"}
          onClose={screen.closeSession}
          {...screen.sessionActions}
        />
      )}
    </>
  );
}
