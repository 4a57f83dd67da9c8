import { AgentRing, avatarTone, exactNumber } from "@core";
import { useNavigate } from "react-router";
import { messageShare } from "./activity-rules";
import type { AgentActivity } from "./analytics";
import { formatCompactNumber } from "./compact-number";

/** Who does how much. A row leads to its agent. */
export function AgentActivityTable({ agents }: { agents: readonly AgentActivity[] }) {
  const navigate = useNavigate();
  const open = (id: string) => void navigate(`/console/agents/${encodeURIComponent(id)}`);
  return (
    <table className="grid dashboard-agents">
      <caption>Agent Activity</caption>
      <thead>
        <tr>
          <th className="lead" />
          <th className="wide">Agent</th>
          <th className="n">Convos</th>
          <th className="n">Messages</th>
          <th className="n">Tokens</th>
          <th className="n">Latency</th>
          <th className="dashboard-share" />
        </tr>
      </thead>
      <tbody>
        {agents.map((agent) => (
          <tr
            key={agent.id}
            tabIndex={0}
            onClick={() => open(agent.id)}
            onKeyDown={({ key }) => key === "Enter" && open(agent.id)}
          >
            <td className="lead">
              <AgentRing id={agent.id} name={agent.name} />
            </td>
            <th scope="row">
              <span className="cut bot">{agent.name}</span>
              <span className="sub mono cut">{agent.model}</span>
            </th>
            <td className="n">{exactNumber(agent.conversations)}</td>
            <td className="n">{exactNumber(agent.messages)}</td>
            <td className="n">{formatCompactNumber(agent.totalTokens)}</td>
            <td className="n">{`${agent.avgLatencyMs}ms`}</td>
            <td className="dashboard-share">
              <span style={{ "--of": avatarTone(agent.id), "--share": `${messageShare(agent, agents)}%` }} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
