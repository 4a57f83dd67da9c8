import {
  type AgentConfig,
  ORCHESTRATOR_SLUG,
  recordOf,
  tellGone,
  textOf,
  useAppRailItems,
  useLatest,
  usePlaceTaker,
  useWindowEvents,
  windowStore,
} from "@core";
import { isChannel, type Skin } from "../../../channels";
import { markTaskWatchEventsRead } from "../../../crewline";
import { isConversationGone, lookForAgent } from "./lost-links";
import type { ChannelLists } from "./use-channel-lists";
import type { ShellSelection } from "./use-shell-selection";

interface HandOffs {
  shell: ShellSelection;
  agents: readonly AgentConfig[];
  ossen: AgentConfig;
  lists: ChannelLists;
  skin: Skin;
}

/** The chat that is open, or opens, goes to the message. */
function leaveScrollTarget(conv: string, msg: string): void {
  windowStore.set("qor:pendingChatScroll", JSON.stringify({ conv, msg }));
  window.dispatchEvent(new Event("qor:chat-scroll"));
}

/** Shows the places that are opened from anywhere, and follows what happens to the open channel. */
export function useShellHandOffs({ shell, agents, ossen, lists, skin }: HandOffs) {
  const isNew = skin === "new";
  const apps = useAppRailItems();
  const latest = useLatest(shell);

  usePlaceTaker("channel", ({ slug, ...jump }) => {
    // A task room that was just made is in no list yet.
    if (!lists.channels.rows?.some((channel) => channel.slug === slug)) lists.channels.reload();
    void shell.openChannelBySlug(slug, jump).then((isThere) => {
      if (!isThere) tellGone(`#${slug}`);
    });
  });
  usePlaceTaker("direct-message", ({ dm }) => {
    if (!isChannel(dm)) return;
    lists.dms.add(dm);
    shell.openChannel(dm);
  });
  usePlaceTaker(
    "conversation",
    ({ slug, conversationId, messageId }) => {
      const agent = slug === ORCHESTRATOR_SLUG ? ossen : agents.find((other) => other.slug === slug);
      if (!agent) {
        void lookForAgent(slug);
        return false;
      }
      if (agent === ossen && isNew) {
        // Home shows Ossen only until the agent is known that the user talked to last.
        shell.openOssen();
        shell.openOssenSession(conversationId, "");
      } else shell.openAgentAt(agent, conversationId);
      if (messageId) leaveScrollTarget(conversationId, messageId);
      void isConversationGone(conversationId).then((isGone) => {
        if (!isGone) return;
        tellGone(`This conversation with ${agent.name}`);
        latest.current.leaveConversation(agent, conversationId);
      });
    },
    agents,
  );
  usePlaceTaker(
    "app",
    ({ appId }) => {
      if (apps.some((item) => item.appId === appId)) shell.openViewAlone(`app:${appId}`);
      else if (apps.length > 0) tellGone("The app");
      return apps.length > 0;
    },
    apps,
  );
  usePlaceTaker("activity", () => {
    shell.openHome();
    shell.openActivity();
  });
  usePlaceTaker("threads", () => {
    shell.openHome();
    shell.openActivity("threads");
  });
  usePlaceTaker("drafts", () => shell.openViewAlone("drafts"));
  // The new look has folders and coding sessions beside a project: `useProjectController` opens it.
  usePlaceTaker(
    "project",
    isNew
      ? null
      : ({ agentId, projectId }) => {
          const agent = [ossen, ...agents].find(({ id }) => id === agentId);
          if (!agent) {
            if (agents.length > 0) tellGone("The project");
            return agents.length > 0;
          }
          shell.openAgent(agent);
          shell.openProject(projectId);
        },
    agents,
  );
  // The classic look has its boards in the console.
  usePlaceTaker(
    "boards",
    isNew
      ? ({ taskId }) => {
          if (taskId) markTaskWatchEventsRead(taskId);
          shell.openViewAlone("crewline");
        }
      : null,
  );

  useWindowEvents({
    "qor:channel-left": (detail) => {
      shell.closeChannel(textOf(recordOf(detail)["slug"]) ?? "");
      lists.channels.reload();
    },
    "qor:channel-joined": (detail) => {
      lists.channels.reload();
      const slug = textOf(recordOf(detail)["slug"]);
      const { view, activity, channel } = shell.selection;
      // Whoever has gone on before the engine answered stays there, maybe writing.
      const isShown = view === "channels" && !activity && channel?.channel.slug === slug;
      if (slug && isShown) void shell.openChannelBySlug(slug);
    },
  });
}
