/*
 * Finds the faults of a workflow and words them for the person who draws it. drawnFaults needs
 * only the drawing: required fields, reachability, branch names and what a parallel step may hold.
 * runFaults also asks the engine whether the channels, agents, tools and loops that are named
 * exist at this moment. Both return a flat list of sentences, empty if nothing was found, and both
 * open parallel steps through innerSteps. A field left empty is reported by the first alone; the
 * second passes over it.
 */
import { tools } from "../agents/tools";
import type { Engine } from "../engine";
import { isTest } from "./expression";
import { type FlowBody, type FlowNode, type NodeData, nameOf, testOf, textIn } from "./flow";
import { loopsOf } from "./loops";
import { assigneeIn, channelNamed } from "./named";
import { courseOf } from "./progress";
import { isFollowed } from "./verdict";

/** What each kind of step cannot do without, and how it is asked for. */
const needed: { [type: string]: { [field: string]: string } } = {
  start: {},
  end: {},
  message: { prompt: "what to say to the agent" },
  condition: { condition: "a question that its branches answer" },
  expression_branch: { expression: "something to test" },
  evaluate_goal: { goal: "a goal" },
  tool_call: { tool_name: "a tool" },
  http_request: { url: "an address" },
  create_task: { channel_id: "a channel", title: "a title" },
  post_message: { channel_id: "a channel", post_content: "a text" },
  ask_user: { prompt: "a question" },
  claude_code: { prompt: "a task", channel_id: "a channel" },
  delegate: { child_agent_id: "an agent" },
  handoff: { reason: "a reason" },
  run_loop: { loop_id: "a loop" },
  parallel: {},
};

export const branching = ["condition", "expression_branch", "evaluate_goal"];

/** What a branch inside of a parallel step may be: what such a step shows to those who consent to it. */
const inParallel = ["message", "http_request"];

/** The steps that are done at the same time inside of a parallel one. */
export const innerSteps = ({ id, data }: FlowNode): FlowNode[] =>
  (Array.isArray(data.branches) ? data.branches : []).map((branch: unknown, index) => {
    // Object() turns null or a number into an object without fields, so a malformed branch becomes
    // a step that fails the checks instead of throwing.
    const fields: NodeData = { ...Object(branch) };
    // Counted from 1: the branches of `fetch` are `fetch-1`, `fetch-2` and so on. runFaults relies
    // on this ending when it traces a variable to its step.
    return { id: `${id}-${index + 1}`, type: textIn(fields, "type"), position: { x: 0, y: 0 }, data: fields };
  });

function missingIn({ type, data }: FlowNode): string[] {
  const fields = { ...data, ...(type === "expression_branch" && { expression: testOf(data) }) };
  // Blank text counts as missing. A post_message with only a channel gives ["a text"].
  return Object.entries(needed[type] ?? {}).flatMap(([field, what]) => (textIn(fields, field).trim() ? [] : what));
}

/** What is wrong with a workflow as it is drawn. */
export function drawnFaults(body: FlowBody): string[] {
  const { nodes, execution_mode } = body;
  if (!nodes.length) return ["There are no steps."];
  const { entry, from, into } = courseOf(body);
  return nodes.flatMap((node) => {
    const name = nameOf(node);
    // Ends the checks of this node, since those below depend on a known kind.
    if (!needed[node.type]) return `${name} is of a kind that is not known here: ${node.type}.`;
    const faults = missingIn(node).map((what) => `${name} needs ${what}.`);
    if (node.id !== entry && !into.has(node.id)) faults.push(`${name} is never reached: no step leads to it.`);
    if (node.type === "parallel") {
      if (execution_mode === "dag") faults.push(`${name} can only run step by step.`);
      for (const inner of innerSteps(node))
        if (!inParallel.includes(inner.type)) faults.push(`${name} can only hold messages and HTTP requests.`);
        else faults.push(...missingIn(inner).map((what) => `A branch of ${name} needs ${what}.`));
    }
    // An empty expression was already reported as missing. `{{a}} {{b}}` is caught here, while
    // `{{a}}` alone may stand for itself.
    if (node.type === "expression_branch" && testOf(node.data).trim() && !isTest(testOf(node.data)))
      faults.push(`${name} compares nothing. Write ==, contains or the like between two values.`);
    const ways = from.get(node.id) ?? [];
    // Case and outer spaces do not tell names apart: “Yes” and “yes ” clash. Ways without a name
    // are left out, so two of them are no duplicates.
    const labels = ways.map(({ label = "" }) => label.trim().toLowerCase()).filter(Boolean);
    if (branching.includes(node.type) && new Set(labels).size < labels.length)
      faults.push(`Two branches of ${name} have the same name.`);
    // These two kinds end in true or false, so a way that neither verdict follows is dead. A
    // condition may name its branches freely, as long as the names differ.
    if (node.type === "expression_branch" || node.type === "evaluate_goal")
      for (const way of ways)
        if (![true, false].some((verdict) => isFollowed(way, ways, verdict)))
          faults.push(`${name} never takes its branch “${way.label}”. It has to be called yes or no.`);
    return faults;
  });
}

/** Nobody knows by heart what a tool is called. */
function toolsLike(name: string): string {
  const words = name.toLowerCase().match(/[a-z0-9]{3,}/g) ?? [];
  const names = Object.keys(tools);
  // One shared word of three or more characters is enough: `web_search` suggests whatever contains
  // “web” or “search”. Without a match the whole list is shown.
  const near = names.filter((tool) => words.some((word) => tool.toLowerCase().includes(word)));
  return near.length ? ` Did you mean ${near.join(" or ")}?` : ` These are there: ${names.join(", ")}.`;
}

const alwaysThere = ["last_output", "user_message", "verify_reason"];

/**
 * What the texts of a step name, besides what every step finds. Headers may name a credential that no engine here
 * keeps: whoever is asked then refuses the call.
 */
function variablesIn({ headers: _, headers_text: __, ...data }: NodeData): Set<string> {
  // Searching the JSON text reaches nested values too, such as the branches of a parallel step. A
  // name ends at the first character that is no letter, digit, underscore or hyphen.
  const names = [...JSON.stringify(data).matchAll(/\{\{\s*([\w-]+)/g)].map(([, name = ""]) => name);
  return new Set(names.filter((name) => !alwaysThere.includes(name)));
}

const isOpen = (text: string) => text.includes("{{");

/** What would go wrong if it ran now: things that it names and that are not there. */
export function runFaults(engine: Engine, { nodes }: FlowBody): string[] {
  const { agents, store } = engine;
  const known = new Set(nodes.map(({ id }) => id));
  const openChannel = (wanted: string) => {
    const channel = channelNamed(engine, wanted);
    return channel?.status === "active" ? channel : undefined;
  };
  // Text with a variable in it cannot be judged before the run has filled it in, so it is let
  // through.
  const isGone = (text: string, find: (id: string) => unknown) => text.trim() !== "" && !isOpen(text) && !find(text);
  return nodes.flatMap((node) => {
    const { type, data } = node;
    const name = nameOf(node);
    const faults: string[] = [];
    const channel = openChannel(textIn(data, "channel_id"));
    // ask_user may do without a channel and is therefore not in `needed`, but one that it names
    // has to be open.
    if (needed[type]?.channel_id || type === "ask_user")
      if (isGone(textIn(data, "channel_id"), openChannel)) faults.push(`The channel of ${name} is archived or gone.`);
    const assignee = textIn(data, "assign_to");
    // Membership can only be checked in a channel that was found; a closed one has its own fault
    // above.
    if (type === "create_task" && channel && isGone(assignee, (who) => assigneeIn(engine, channel.id, who, data)))
      faults.push(`${assignee}, who is to do “${textIn(data, "title")}”, is not in the channel of ${name}.`);
    if (type === "delegate" && isGone(textIn(data, "child_agent_id"), (id) => agents.findUsable(id)))
      faults.push(`The agent of ${name} is switched off or gone.`);
    // hasOwn keeps inherited names such as `toString` from passing as tools.
    if (type === "tool_call" && isGone(textIn(data, "tool_name"), (tool) => Object.hasOwn(tools, tool)))
      faults.push(
        `There is no tool ${textIn(data, "tool_name")}, which ${name} calls.${toolsLike(textIn(data, "tool_name"))}`,
      );
    if (type === "run_loop" && isGone(textIn(data, "loop_id"), (id) => loopsOf(store).get(id)))
      faults.push(`There is no loop ${textIn(data, "loop_id")}, which ${name} suggests.`);
    // Addresses inside a parallel step are checked branch by branch, but the fault names the outer
    // step, which is the one that is drawn.
    const requests = type === "parallel" ? innerSteps(node) : [node];
    for (const { type, data } of requests)
      if (type === "http_request" && isGone(textIn(data, "url"), (url) => /^https?:\/\/[^/]/i.test(url.trim())))
        faults.push(`${name} needs an address that begins with http:// or https://.`);
    for (const variable of variablesIn(data)) {
      const id = /^(?:node|http_status|message|loop_prompt)_(.+)/.exec(variable)?.[1];
      // `node_fetch-1` gives the id `fetch-1`, which belongs to the known step `fetch`. The full
      // id is tried as well, because a drawn step may itself be called `step-2`.
      if (!id) faults.push(`${name} uses {{${variable}}}, which nothing fills in.`);
      else if (!known.has(id.replace(/-\d+$/, "")) && !known.has(id))
        faults.push(`${name} uses what the step “${id}” gives, and there is no such step.`);
    }
    return faults;
  });
}
