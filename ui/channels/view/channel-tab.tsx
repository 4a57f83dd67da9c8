/*
 * Picks the one screen that belongs to the open tab and feeds it from the shared screen object.
 * Pins, bookmarks and files have a second, classic form for the older skin, and the code and room
 * tabs come from slots that may be empty. Several tabs get a `changes` value from the screen's
 * news, which is how they hear that something happened elsewhere. What needs membership is handed
 * over as undefined to those who have not joined.
 */
import { BookmarksTab, FilesTab, PinsTab } from "../files";
import { isChannelAdmin } from "../members/channel-admin";
import { ChannelDigestsPanel, ChannelSearchPanel } from "../search";
import { taskRoomSlot } from "../task-room/task-room-slot";
import { ChannelCanvasesTab } from "../tools/canvases";
import { ChannelConfigEditor } from "../tools/config";
import { ChannelConnectorsTab } from "../tools/connectors";
import { ChannelConversationsInbox } from "../tools/conversations";
import { ChannelListsTab } from "../tools/lists";
import { ChannelMemoryTab } from "../tools/memory";
import { ChannelTasksTab } from "../tools/tasks";
import { channelCodeSlot } from "../top-bar";
import { ClassicBookmarks, ClassicFiles, ClassicPins } from "./classic-collections";
import type { ChannelScreen } from "./use-channel-screen";

/** The open tab of a channel, other than its messages. */
export function ChannelTab({ screen }: { screen: ChannelScreen }) {
  const { slug, isNew, joined, tab, realtime, search, jump, context, onAskAgent, channel } = screen;
  const { onUnpin, onUnbookmark } = context.handlers;
  // Slots are read on each render and not at import, so one that is filled later is still found.
  // The capitalised names are needed for JSX to take them as components.
  const { Pane: CodePane } = channelCodeSlot;
  const { Panel: RoomPanel } = taskRoomSlot;
  switch (tab) {
    // Without `onUnpin` the new tab has nothing to call for unpinning, which is how somebody who
    // has not joined is kept from it. The classic form takes no handlers in either case.
    case "pinned":
      return isNew ? (
        <PinsTab
          slug={slug}
          version={screen.pinsVersion}
          onJump={jump}
          onUnpin={joined ? onUnpin : undefined}
          onAsk={onAskAgent}
        />
      ) : (
        <ClassicPins slug={slug} version={screen.pinsVersion} />
      );
    case "bookmarks":
      return isNew ? (
        <BookmarksTab slug={slug} onJump={jump} onRemove={onUnbookmark} onAsk={onAskAgent} />
      ) : (
        <ClassicBookmarks slug={slug} />
      );
    // Both forms get the live messages too, since a message that has just arrived may bring a file
    // the loaded list does not have.
    case "files":
      return isNew ? (
        <FilesTab slug={slug} messages={realtime.messages} onAsk={onAskAgent} />
      ) : (
        <ClassicFiles slug={slug} messages={realtime.messages} />
      );
    // `void` drops the outcome, so the panel has nothing to wait for; results reach it through the
    // spread `search`. Closing the panel means going back to the messages tab.
    case "search":
      return (
        <ChannelSearchPanel
          {...search}
          onSearch={(...asked) => void screen.orTell(realtime.search(...asked))}
          onClose={() => screen.openTab("messages")}
          onJumpToMessage={jump}
        />
      );
    // Here the outcome of `orTell` is returned, unlike in the search above, so the panel can wait
    // for the digest it asked for.
    case "digest":
      return (
        <ChannelDigestsPanel
          channelSlug={slug}
          onGenerateDigest={(hours) => screen.orTell(realtime.generateDigest(hours))}
          latestDigest={screen.latestDigest}
        />
      );
    // The right to edit is worked out from the current member list, so a changed role takes effect
    // with the next render.
    case "config":
      return (
        <ChannelConfigEditor
          channelSlug={slug}
          members={screen.detail.members}
          canEdit={isChannelAdmin(screen.currentUser, screen.detail.members)}
          changes={screen.news.changes.config}
        />
      );
    // An empty slot makes the whole expression falsy, and the tab body stays blank.
    case "code":
      return (
        CodePane && (
          <CodePane
            channelId={channel.id}
            channelName={channel.name}
            slug={slug}
            currentUser={screen.currentUser}
            members={screen.detail.members}
          />
        )
      );
    case "room":
      return RoomPanel && <RoomPanel slug={slug} />;
    case "lists":
      return (
        <ChannelListsTab
          channelSlug={slug}
          members={screen.detail.members}
          currentUserId={screen.userId}
          changes={screen.news.changes.lists}
        />
      );
    // Shared text takes the same `sendMessage` as the composer, but with no images and no thread.
    case "canvas":
      return (
        <ChannelCanvasesTab
          channelSlug={slug}
          members={screen.detail.members}
          onShareToChannel={joined ? (text) => void screen.sendMessage(text) : undefined}
          skin={screen.skin}
          changes={screen.news.changes.canvas}
        />
      );
    case "tasks":
      return (
        <ChannelTasksTab
          channelSlug={slug}
          members={screen.detail.members}
          skin={screen.skin}
          changes={screen.news.changes.tasks}
        />
      );
    // The two numbers are added to get one that moves with either: 2 changes and 40 messages give
    // 42, and one more message gives 43.
    case "conversations":
      // With each message a topic may begin or grow.
      return (
        <ChannelConversationsInbox
          channelSlug={slug}
          changes={screen.news.changes.conversations + realtime.messages.length}
        />
      );
    case "memory":
      return <ChannelMemoryTab channelSlug={slug} changes={screen.news.changes.memory} />;
    case "connectors":
      return (
        <ChannelConnectorsTab channelSlug={slug} channelId={channel.id} changes={screen.news.changes.connectors} />
      );
    // Reached for "messages", which the view draws itself, and for a key that has no case here.
    default:
      return null;
  }
}
