/*
 * Answers one request with the agents, the tasks they hold and a summary of how full their hands
 * are. The agents are narrowed by name, the tasks by status, priority and dates, and each agent's
 * share is then counted from the tasks that are left. The two limits shorten only the returned
 * lists: the totals and the shares come from everything that matched.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { inTurns } from "../core/limits/in-turns";
import { limit } from "../core/paging";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";
import { membersOf } from "./members";
import { isClosed } from "./task";
import { listedTasks } from "./task-view";

const text = z.string().max(200).optional();

/** Who has how much to do. */
export function registerWorkload(api: Api, engine: Engine): void {
  boardRoutes(api, engine.keys)("GET /api/crewline/workload/overview", async ({ person, query }) => {
    const wanted = query({
      ...{ startDate: text, endDate: text, includeOffline: text, agentSearch: text, taskStatus: text, priority: text },
      limitAgents: limit(2000, 2000),
      limitTasks: limit(10_000, 10_000),
    });
    const { startDate, endDate, agentSearch = "", taskStatus, priority } = wanted;
    const members = await inTurns(engine, person.id, membersOf(engine));
    const agents = members.filter(({ name }) => name.toLowerCase().includes(agentSearch.toLowerCase()));
    // Closed tasks are asked for only when the wanted status is itself a closed one, and then no
    // more than `limitTasks` of them.
    const closed = taskStatus && isClosed(taskStatus) ? wanted.limitTasks : 0;
    const known = await inTurns(
      engine,
      person.id,
      engine.boards.list({ closed, since: startDate, dueSince: startDate?.slice(0, 10) }),
    );
    const tasks = known.tasks.filter(({ status, priority: own, dueDate, assignedAgentId, createdAt }) => {
      if (!assignedAgentId || (taskStatus ? status !== taskStatus : isClosed(status))) return false;
      if (priority && own !== priority) return false;
      // A task takes from its beginning to the day when it is due.
      const isOver = startDate && dueDate && dueDate < startDate.slice(0, 10);
      // An open task that is overdue stays, since it is still work to be done; only a closed one
      // drops out once its due day lies before the start.
      return !(isOver && isClosed(status)) && !(endDate && createdAt > endDate);
    });
    // Shares are percentages: three tasks for an agent that may take two at once give 150, which
    // counts as overloaded, while exactly 100 does not.
    const load = agents.map(({ id, maxConcurrentTasks }) => {
      const count = tasks.filter(({ assignedAgentId }) => assignedAgentId === id).length;
      return (100 * count) / maxConcurrentTasks;
    });
    return {
      agents: agents.slice(0, wanted.limitAgents),
      tasks: listedTasks(engine, tasks.slice(0, wanted.limitTasks)),
      summary: {
        totalAgents: agents.length,
        totalTasks: tasks.length,
        averageCapacity: load.length ? Math.round(load.reduce((sum, one) => sum + one, 0) / load.length) : 0,
        overloadedAgents: load.filter((share) => share > 100).length,
      },
    };
  });
}
