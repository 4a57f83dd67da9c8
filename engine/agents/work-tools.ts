import type { Tool } from "./tools";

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
      const fields = { title: text(title) || "Untitled", description: text(description), assignedAgentId: agent.id };
      const task = boards.create(
        { ...fields, ownerId: owner?.id ?? people.active()[0]?.id ?? null },
        { id: agent.id, name: agent.name },
      );
      return { taskId: task.id, taskKey: task.taskKey, title: task.title, status: task.status };
    },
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
