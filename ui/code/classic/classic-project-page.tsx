/*
 * Shows a project's conversations and, if the code workspace is enabled, a second tab with the
 * project's folder. The list is loaded for the pair of agent and project, turned from an unknown
 * answer into typed entries, and handed to `Conversations` together with its loading state. The
 * head and the list read that same loaded value, so the count and the rows agree. With `embedded`
 * only the list is rendered, and the surrounding frame supplies the rest. Choosing or starting a
 * conversation is left to the caller's callbacks.
 */
import {
  Bones,
  Button,
  countText,
  EmptyState,
  ListStates,
  LOCAL_DATE,
  listOf,
  Row,
  recordOf,
  requestJson,
  ScreenHead,
  safePath,
  TabPanel,
  Tabs,
  textOf,
  timeText,
  useLoaded,
  useProjectName,
} from "@core";
import { Folder, MessageSquare, Pin, Plus } from "lucide-react";
import { useId, useState } from "react";
import { useCodeWorkspaceEnabled } from "../../channels";
import { CodeWorkspaceView } from "./code-workspace-view";
import "./classic.css";

export interface ClassicProjectPageProps {
  agentId: string;
  projectId: string;
  /** Only the conversations, inside of a project's own frame. */
  embedded?: boolean;
  onSelectConversation: (conversationId: string) => void;
  onNewConversation: () => void;
}

interface ProjectConversation {
  id: string;
  title: string;
  isPinned: boolean;
  updatedAt: string | undefined;
}

/**
 * Maps each entry to one conversation or to none: the empty array for an entry without a usable id
 * is flattened away. A missing title does not drop the entry but becomes "Untitled". So { id:
 * "c1", title: "Probes" } gives an unpinned conversation "Probes", since only the status "pinned"
 * sets the pin.
 */
const parseConversations = (answer: unknown): ProjectConversation[] =>
  listOf(recordOf(answer)["conversations"]).flatMap((entry) => {
    const { id, title, status, updated_at: updatedAt } = recordOf(entry);
    // The id is both the row's key and what `onSelectConversation` receives, so an entry without
    // one could not be opened.
    if (!textOf(id)) return [];
    return [
      {
        id: String(id),
        title: textOf(title) ?? "Untitled",
        isPinned: status === "pinned",
        updatedAt: textOf(updatedAt),
      },
    ];
  });

/**
 * Takes the same pair that `useLoaded` is given below, in the same order: agent first, then
 * project. The signal goes on to the request so that it can be aborted.
 */
const loadConversations = ([agentId, projectId]: [string, string], signal: AbortSignal) =>
  requestJson(safePath`/api/conversations/agent/${agentId}?projectId=${projectId}`, {
    signal,
    parse: parseConversations,
  });

const SECTIONS = [
  { value: "conversations", label: "Conversations" },
  { value: "code", label: "Code" },
] as const;
type Section = (typeof SECTIONS)[number]["value"];

/** A project of an agent: its conversations, and the folder of this computer that belongs to it. */
export function ClassicProjectPage(props: ClassicProjectPageProps) {
  const { agentId, projectId, embedded } = props;
  const tabsId = useId();
  // Until there is a name, or if there is none to be had, the heading reads "Project".
  const name = useProjectName(agentId, projectId) ?? "Project";
  const hasCode = useCodeWorkspaceEnabled();
  const [chosen, setSection] = useState<Section>("conversations");
  const conversations = useLoaded<[string, string], ProjectConversation[]>([agentId, projectId], loadConversations);
  const list = <Conversations {...props} conversations={conversations} />;
  // This return has to stay below the hooks: they must run in the same order whether the page is
  // embedded or not.
  if (embedded) return <div className="project-page">{list}</div>;

  // The choice itself is kept while the workspace is disabled. The page then shows the
  // conversations, and goes back to the chosen tab if it is enabled again.
  const section = hasCode ? chosen : "conversations";
  // The 0 is never displayed as a count: the head prints a number only when a value is there.
  const count = conversations.value?.length ?? 0;
  // The workspace is keyed by the project's id, so another project mounts a new one and takes over
  // no state from the one before.
  return (
    <main className="screen" data-testid="classic-project">
      <ScreenHead icon={Folder} title={name} fit>
        <span className="head-topic grow cut">
          {conversations.value
            ? `${countText(count, "conversation")} in this project`
            : conversations.loading && "Loading…"}
        </span>
      </ScreenHead>
      {hasCode && <Tabs id={tabsId} label="Project sections" tabs={SECTIONS} value={section} onChange={setSection} />}
      <TabPanel id={tabsId} value={section} className="project-page">
        {section === "code" ? <CodeWorkspaceView key={projectId} projectId={projectId} /> : list}
      </TabPanel>
    </main>
  );
}

interface ConversationsProps extends ClassicProjectPageProps {
  /**
   * Derived from the hook, so that the prop keeps to whatever `useLoaded` returns for this key and
   * value.
   */
  conversations: ReturnType<typeof useLoaded<[string, string], ProjectConversation[]>>;
}

function Conversations({ conversations, onSelectConversation, onNewConversation }: ConversationsProps) {
  // The button for a new conversation stands outside of `ListStates`, so it is there while the
  // list is loading, empty or failed as well.
  return (
    <>
      <div className="project-page-acts">
        <Button small icon={Plus} onClick={onNewConversation}>
          New conversation
        </Button>
      </div>
      <ListStates
        loaded={conversations}
        isEmpty={conversations.value?.length === 0}
        bones={<Bones count={4} label="Loading conversations…" />}
        empty={
          <EmptyState icon={MessageSquare} title="No conversations yet">
            Start a conversation to add it to this project.
          </EmptyState>
        }
      >
        {conversations.value?.map(({ id, title, isPinned, updatedAt }) => (
          <Row
            key={id}
            icon={isPinned ? Pin : MessageSquare}
            label={title}
            trailing={<span className="meta">{timeText(LOCAL_DATE, updatedAt)}</span>}
            onClick={() => onSelectConversation(id)}
          />
        ))}
      </ListStates>
    </>
  );
}
