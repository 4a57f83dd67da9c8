import { ErrorBoundary, takeLostFocus } from "@core";
import { Activity, useEffect } from "react";
import { ProfilePaneProvider } from "../members";
import { PinnedCardsBar } from "../pins";
import { isClosedToUser } from "../record";
import { ChannelHeader, TAB_PANEL_ID, tabId } from "../top-bar";
import { ChannelMessages } from "./channel-messages";
import { ChannelPanes } from "./channel-panes";
import { ChannelTab } from "./channel-tab";
import { type ChannelViewProps, useChannelScreen } from "./use-channel-screen";
import "./view.css";

/**
 * The screen of one channel or direct message. Another channel needs a new one: give it the slug as its key. Whoever is
 * removed from a private one keeps nothing of it on screen: no tab, no thread and no members.
 */
export const ChannelView = (props: ChannelViewProps) => (
  <ChannelScreenView key={String(isClosedToUser(props.channel))} {...props} />
);

function ChannelScreenView(props: ChannelViewProps) {
  const screen = useChannelScreen(props);
  const { channel, slug, isNew, joined, tab, realtime, detail, people, panes, context } = screen;
  const showsMessages = tab === "messages";
  const Screen = props.as ?? "main";
  // The other tabs have no message box, which would take it.
  useEffect(() => {
    if (!showsMessages) takeLostFocus(document.getElementById(tabId(tab)));
  }, [showsMessages, tab]);
  return (
    <ProfilePaneProvider
      open={isNew ? screen.openProfile : undefined}
      members={detail.members}
      online={people.onlineUserIds}
    >
      <Screen className="screen channel-view">
        <ChannelHeader
          // The shell's lists hear of a new topic only later.
          channel={{ ...channel, description: detail.topic ?? channel.description }}
          skin={screen.skin}
          members={detail.members}
          showMembers={panes.has("members")}
          onToggleMembers={() => panes.toggle({ kind: "members" })}
          connected={realtime.connected}
          connectionState={realtime.connectionState}
          connectionCount={realtime.connectionCount}
          pendingCount={realtime.pendingCount}
          activeTab={tab}
          onTabChange={screen.openTab}
          tabBadges={screen.news.badges}
          onLeave={joined ? screen.leave : undefined}
          readOnly={!joined}
          details={
            isNew
              ? {
                  onMembersChange: detail.setMembers,
                  currentUser: screen.currentUser,
                  onlineUserIds: people.onlineUserIds,
                  workingAgentSlugs: people.workingAgentSlugs,
                  waitingAgentSlugs: people.waitingAgentSlugs,
                  onOpenAgent: screen.onOpenAgent,
                }
              : undefined
          }
        />
        <PinnedCardsBar
          slug={slug}
          version={screen.pinsVersion}
          messages={realtime.messages}
          onJump={screen.jump}
          onUnpin={joined ? context.handlers.onUnpin : undefined}
        />
        <div ref={screen.layout.rowRef} className="panes">
          <section className="col" role="tabpanel" id={TAB_PANEL_ID} aria-labelledby={tabId(tab)}>
            {/* The messages stay as they are behind another tab: the place in the list, an edit, attached images. */}
            <Activity mode={showsMessages ? "visible" : "hidden"}>
              <div className="channel-messages">
                <ChannelMessages screen={screen} />
              </div>
            </Activity>
            {!showsMessages && (
              <ErrorBoundary place={tab}>
                <ChannelTab screen={screen} />
              </ErrorBoundary>
            )}
          </section>
          <ChannelPanes screen={screen} />
        </div>
      </Screen>
    </ProfilePaneProvider>
  );
}
