/*
 * Shows who has a task and lets a writer give it to one of the agents or to nobody. Name and kind
 * come from the agent list when the assignee is found there, and otherwise from the task and the
 * `assignee` that was handed in. Choosing a row only calls `onAssign`: the caller makes the change
 * and passes the result back through `assignee` and `busy`.
 */
import { AgentRing, Avatar, Busy, Icon, Menu, type MenuItem, useMenuButton } from "@core";
import { ChevronDown } from "lucide-react";
import {
  type CrewlineAgent,
  type CrewlineTask,
  isAssignableAgent,
  isPerson,
  nonAssignableLabel,
} from "../../../crewline";

export interface Assignee {
  id?: string;
  name?: string;
}

export interface AssigneeMenuProps {
  task: CrewlineTask;
  assignee: Assignee;
  /** Absent until they are known. */
  agents: readonly CrewlineAgent[] | undefined;
  busy: boolean;
  readOnly: boolean;
  /** Null for nobody. */
  onAssign: (agent: CrewlineAgent | null) => void;
}

/**
 * Builds one radio row for nobody and one for each agent. Agents that cannot take the task stay in
 * the list, disabled and with the reason as their hint.
 */
function itemsFor(
  agents: readonly CrewlineAgent[],
  current: string | undefined,
  onAssign: AssigneeMenuProps["onAssign"],
): MenuItem[] {
  return [
    {
      ...{ key: "", label: "Unassigned", role: "menuitemradio", checked: !current },
      onSelect: () => onAssign(null),
    },
    ...agents.map(
      (agent): MenuItem => ({
        ...{ key: agent.id, label: agent.name, role: "menuitemradio", checked: agent.id === current },
        hint: nonAssignableLabel(agent) ?? (isPerson(agent) ? undefined : agent.origin),
        disabled: !isAssignableAgent(agent),
        onSelect: () => onAssign(agent),
      }),
    ),
  ];
}

/** Who does the task, and the way to give it to somebody else. */
export function AssigneeMenu({ task, assignee, agents, busy, readOnly, onAssign }: AssigneeMenuProps) {
  const { button, menu } = useMenuButton();
  const { id } = assignee;
  // Undefined while the agents are loading, and also when the assignee is not among them.
  const member = agents?.find((agent) => agent.id === id);
  const name = member?.name ?? assignee.name;
  // Without a member to ask, the task's own `assigneeType` decides between the agent ring and the
  // plain avatar.
  const isAgent = member ? !isPerson(member) : task.assigneeType === "agent";
  const Face = isAgent ? AgentRing : Avatar;
  // An undefined list gives "Loading…", an empty one "No agents available"; a filled one gives
  // false, so no caption is drawn.
  const header = agents ? agents.length === 0 && "No agents available" : "Loading…";
  return (
    <>
      <span className="mark">{id && <Face id={id} name={name ?? "?"} size="sm" />}</span>
      <button
        type="button"
        className="task-assignee"
        title={readOnly ? "Assignee" : "Assign this task"}
        disabled={busy || readOnly}
        {...button}
      >
        <span className={isAgent && name ? "bot cut" : "strong cut"}>
          {name ?? (id ? "Assigned" : readOnly ? "Unassigned" : "Assign")}
        </span>
        {busy ? <Busy /> : !readOnly && <Icon icon={ChevronDown} size="sm" />}
      </button>
      {menu && (
        <Menu
          label="Assign to"
          header={header && <div className="tq-menu-caption">{header}</div>}
          items={itemsFor(agents ?? [], id, onAssign)}
          {...menu}
        />
      )}
    </>
  );
}
