/*
 * Lists agents in a table with their counts, latency and a bar for their share of the messages.
 * The fixed columns live outside the component, while the share column is built on each render
 * because a bar's length depends on the whole list. Opening a row navigates to that agent's page.
 */
import { AgentRing, avatarTone, exactNumber, safePath, Table, type TableColumn } from "@core";
import { useNavigate } from "react-router";
import { messageShare } from "./activity-rules";
import type { AgentActivity } from "./analytics";
import { formatCompactNumber } from "./compact-number";

const COLUMNS: TableColumn<AgentActivity>[] = [
  {
    title: "Agent",
    kind: "name",
    cell: ({ name, model }) => (
      <>
        <span className="cut bot">{name}</span>
        <span className="sub mono cut">{model}</span>
      </>
    ),
  },
  { title: "Convos", kind: "number", cell: ({ conversations }) => exactNumber(conversations) },
  { title: "Messages", kind: "number", cell: ({ messages }) => exactNumber(messages) },
  { title: "Tokens", kind: "number", cell: ({ totalTokens }) => formatCompactNumber(totalTokens) },
  { title: "Latency", kind: "number", cell: ({ avgLatencyMs }) => `${avgLatencyMs}ms` },
];

/** Who does how much. A row leads to its agent. */
export function AgentActivityTable({ agents }: { agents: readonly AgentActivity[] }) {
  const navigate = useNavigate();
  const share: TableColumn<AgentActivity> = {
    title: "",
    yields: true,
    className: "dashboard-share",
    // Tone and length go to the style sheet as custom properties. If the busiest agent has 200
    // messages, one with 50 gets 25%, and one with 0 keeps 4%.
    cell: (agent) => <span style={{ "--of": avatarTone(agent.id), "--share": `${messageShare(agent, agents)}%` }} />,
  };
  return (
    <Table
      label="Agent Activity"
      hasCaption
      columns={[...COLUMNS, share]}
      rows={agents}
      keyOf={({ id }) => id}
      lead={({ id, name }) => <AgentRing id={id} name={name} />}
      onOpen={({ id }) => void navigate(safePath`/console/agents/${id}`)}
      empty={null}
    />
  );
}
