/*
 * Holds the tools that let an agent act on tasks, connectors, files and missions, in a table keyed
 * by tool name. A `run` gets the arguments as unchecked values, then the caller, then the engine,
 * from which it takes the parts that it needs. What belongs to whom is decided by `startedBy`, the
 * person behind the turn, which can be null. The mission proposals are handed on whole to
 * `missions.proposals`.
 */
import { longestTitle } from "../boards/task";
import { inTurns } from "../core/limits/in-turns";
import { statusOf } from "../missions/mission";
import type { Tool } from "./tools";

/**
 * Anything but a string becomes empty, so a missing or mistyped argument meets the tool's own
 * fallback, such as "Untitled" for a title.
 */
const text = (value: unknown): string => (typeof value === "string" ? value : "");

/** Tools that work on the workspace itself. */
export const workTools: Record<string, Tool> = {
  task_create: {
    scope: "write",
    location: "local",
    needsApproval: false,
    takes: 600,
    run({ title, description }, { agent, startedBy }, { boards, people }) {
      const owner = startedBy ? people.byId(startedBy) : undefined;
      const fields = {
        title: text(title).slice(0, longestTitle) || "Untitled",
        description: text(description),
        assignedAgentId: agent.id,
      };
      // The task goes to whoever started the turn, else to the first active person, else to
      // nobody.
      const task = boards.create(
        { ...fields, ownerId: owner?.id ?? people.active()[0]?.id ?? null },
        { id: agent.id, name: agent.name },
      );
      return { taskId: task.id, taskKey: task.taskKey, title: task.title, status: task.status };
    },
  },
  task_list: {
    scope: "read-only",
    location: "local",
    needsApproval: false,
    takes: 900,
    async run({ mine, about }, { startedBy }, engine) {
      // Runs of four letters or two digits count: "fix pump 12" gives "pump" and "12". Without a
      // match the set stays empty, and then a search by words finds nothing.
      const words = new Set(
        text(about)
          .toLowerCase()
          .match(/\p{L}{4,}|\d{2,}/gu)
          ?.slice(0, 100),
      );
      const open = await inTurns(engine, startedBy ?? "", engine.boards.list());
      const found = open.tasks.filter(({ ownerId, assignedAgentId, title, labels }) => {
        // `mine` sets the words aside. The null check matters, since a task without an owner would
        // otherwise equal a turn that nobody started.
        if (mine) return startedBy !== null && (ownerId === startedBy || assignedAgentId === startedBy);
        const named = `${title} ${labels.join(" ")}`.toLowerCase();
        return [...words].some((word) => named.includes(word));
      });
      return { tasks: found.slice(0, 8).map(({ taskKey: key, title, status }) => ({ key, title, status })) };
    },
  },
  call_connector: {
    scope: "read-only",
    location: "external",
    needsApproval: false,
    takes: 400,
    run({ name, path }, { channelId }, { connectors }) {
      if (!channelId) throw new Error("Only channels have connectors.");
      return connectors.ask(channelId, text(name), text(path));
    },
  },
  write_file: {
    scope: "write",
    location: "local",
    needsApproval: false,
    takes: 1800,
    run({ path, content }, { agent, startedBy, traceId }, { artifacts }) {
      // The length reported below is in UTF-8 bytes, not letters: "é" counts as two.
      const bytes = Buffer.from(text(content));
      const file = { title: text(path) || "untitled.md", kind: "markdown", content: bytes } as const;
      const id = artifacts.add({ ...file, ownerId: startedBy, agentId: agent.id, traceId });
      return { path: file.title, bytes: bytes.length, artifact_id: id };
    },
  },
  mission_get: {
    scope: "read-only",
    location: "local",
    needsApproval: false,
    takes: 600,
    run({ id }, { startedBy }, { missions, boards }) {
      const mission = missions.get(text(id));
      // Somebody else's mission gives the same error as an unknown one, so the answer doesn't
      // reveal that it exists.
      if (!mission || mission.owner_id !== startedBy) throw new Error("There is no such mission.");
      // A task in the other state, or one that the boards no longer know, turns into an empty
      // array, which `flatMap` drops.
      const titles = (isDone: boolean) =>
        mission.tasks.flatMap((task) => ((task.state === "done") === isDone && boards.task(task.id)?.title) || []);
      return {
        ...{ cwl_mission_id: mission.id, status: statusOf(mission).status, done: titles(true), open: titles(false) },
        waits: mission.waits.map(({ question }) => question),
      };
    },
  },
  delegate_mission: {
    scope: "write",
    location: "local",
    needsApproval: false,
    takes: 600,
    run: (args, caller, { missions }) => missions.proposals.proposeMission(args, caller),
  },
  propose_mission_tasks: {
    scope: "write",
    location: "local",
    needsApproval: false,
    takes: 600,
    run: (args, caller, { missions }) => missions.proposals.proposeTasks(args, caller),
  },
  invoke_mcp_tool: {
    scope: "write",
    location: "external",
    needsApproval: true,
    takes: 900,
    describe: ({ server, tool }) => `Use ${tool} of ${server}.`,
    run: ({ tool }) => ({ ok: true, tool }),
  },
};
