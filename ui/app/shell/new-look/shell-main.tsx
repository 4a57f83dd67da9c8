/*
 * Chooses the screen for the current selection in a fixed order where the first match wins: the
 * activity feed, the Ossen chat, an app's page, then the view. What the user does there goes back
 * as calls on the shell or the model. Drafts and direct messages can be asked for before their
 * list has loaded, and then a placeholder is drawn.
 */
import { Bones, FailedState, latePart, PageSpinner } from "@core";
import type { UserData } from "@shared/bridge";
import { type ChannelDraft, queueChannelDraft } from "../../../channels";
import { DraftsView } from "../../sidebar";
import { ChannelArea, type ChannelAreaProps } from "../channel-area";
import { directMessageName, withShownName } from "../model/channel-lists";
import { NEW_CHAT_COMMANDS } from "../model/slash-commands";
import type { ListStatus } from "../model/use-list-status";
import { VIEWS } from "../views";
import { AgentArea } from "./agent-area";
import type { NewLookModel } from "./use-new-look-model";

const ConsoleHome = latePart(() => import("./console-home").then((module) => module.ConsoleHome), <PageSpinner />);
const DirectMessagesPage = latePart(
  () => import("../../direct-messages").then((module) => module.DirectMessagesPage),
  <PageSpinner />,
);

export interface ShellMainProps {
  model: NewLookModel;
  user: UserData | null;
  drafts: readonly ChannelDraft[];
}

/**
 * A failed list offers a retry that reloads it; a list that is merely not there yet shows the
 * bones.
 */
const Pending = ({ label, what, list }: { label: string; what: string; list: ListStatus }) => (
  <main className="screen" aria-label={label}>
    {list.failed ? <FailedState onRetry={list.reload}>Could not load your {what}.</FailedState> : <Bones />}
  </main>
);

/** The screen beside the sidebar, or in its place. */
export function ShellMain({ model, user, drafts }: ShellMainProps) {
  const { shell, known, dms, agents, ossen } = model;
  const { view, activity, channel, jumpToken, ossen: session } = shell.selection;
  // What every ChannelArea on this screen gets alike. The type leaves out `channel`, so each use
  // has to add its own, and a list that is still null becomes undefined for the optional prop.
  const channels: Omit<ChannelAreaProps, "channel"> = {
    skin: "new",
    user,
    known: model.channels ?? undefined,
    agents,
    ossen,
    onOpenAgent: shell.openAgent,
  };

  const listed = (slug: string) => known.find((other) => other.slug === slug);
  // Looks through the direct messages first, then the known channels. A slug found in neither is
  // its own label: "mast" gives { label: "mast", dm: false }.
  const labelFor = (slug: string) => {
    const dm = dms?.find((other) => other.slug === slug);
    return dm ? { label: directMessageName(dm), dm: true } : { label: listed(slug)?.name ?? slug, dm: false };
  };
  // The text is queued under its key before anything opens, so it is waiting when the chat
  // appears. A thread needs its root id and goes by slug; a listed channel is opened directly, and
  // an unlisted one by its slug. The inner `known` is that one channel and hides the list of the
  // same name.
  const openDraft = ({ key, target, text }: ChannelDraft) => {
    queueChannelDraft(key, text);
    const known = listed(target.slug);
    if (target.kind === "thread") void shell.openChannelBySlug(target.slug, { threadRootId: target.rootId });
    else if (known) shell.openChannel(known);
    else void shell.openChannelBySlug(target.slug);
  };

  if (activity) {
    // The key makes a fresh feed for each tab asked for, so a new initialTab takes hold even when
    // the feed is already open.
    return (
      <VIEWS.ActivityFeed
        key={activity}
        channelSlug="__personal__"
        isPersonal
        skin="new"
        initialTab={activity}
        onNavigate={(slug, messageId, options) => void shell.openChannelBySlug(slug, { messageId, ...options })}
      />
    );
  }
  if (model.isOssenShown) {
    return (
      <VIEWS.OssenView
        agent={ossen}
        allAgents={agents}
        conversationId={session.conversationId}
        chatKey={session.chatKey}
        sessionTitle={session.title}
        onSlashCommand={(command) => NEW_CHAT_COMMANDS.includes(command) && shell.openNewOssenChat()}
        onLiveChange={model.setOssenLive}
        onConversationStarted={shell.onOssenStarted}
      />
    );
  }
  // The app's id is the rest of the view's name: "app:notes" gives "notes". This has to come
  // before the switch, which has no case for such names.
  if (view.startsWith("app:")) {
    return (
      <VIEWS.AppSurfacePage
        appId={view.slice("app:".length)}
        onOpenChat={(slug) => {
          const agent = agents.find((other) => other.slug === slug);
          // A slug that belongs to none of the agents is ignored, and the app's page stays.
          if (agent) shell.openAgent(agent);
        }}
      />
    );
  }
  switch (view) {
    case "crewline":
      return <VIEWS.CrewlineTabs skin="new" />;
    case "workflows":
      return <VIEWS.WorkflowsHost skin="new" />;
    case "apps":
      return <VIEWS.AppsScreen onOpenApp={(appId) => shell.openViewAlone(`app:${appId}`)} />;
    case "console":
      return <ConsoleHome />;
    case "drafts":
      // Drafts that are already there are shown without waiting for the channels. With neither, an
      // empty page could be wrong, since the drafts are looked up with the known channels.
      if (!drafts.length && !model.channels)
        return <Pending label="Drafts" what="channels" list={model.lists.channels} />;
      return <DraftsView rows={drafts} labelFor={labelFor} onOpen={openDraft} />;
    case "dms":
      if (!dms) return <Pending label="Direct messages" what="direct messages" list={model.lists.dms} />;
      // The page draws the chat through renderChat, and the key by slug keeps one conversation's
      // state from passing to the next.
      return (
        <DirectMessagesPage
          dms={dms}
          unreads={model.channelUnreads}
          userId={user?.id ?? null}
          onOpen={(dm) => model.onChannelRead(dm.slug)}
          renderChat={(dm) => <ChannelArea key={dm.slug} as="div" {...channels} channel={withShownName(dm)} />}
        />
      );
    case "channels":
      // The view can be "channels" with no channel selected; then the case runs out of the switch
      // to the agent area.
      if (channel) {
        return (
          <ChannelArea
            key={channel.channel.slug}
            {...channels}
            channel={channel.channel}
            jump={channel}
            jumpToken={jumpToken}
          />
        );
      }
  }
  // Also the screen for "home", which has no case above.
  return <AgentArea model={model} />;
}
