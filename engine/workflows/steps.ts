import { setTimeout as sleep } from "node:timers/promises";
import type { LiveRun } from "../agents/live-run";
import { isReading } from "../agents/tools";
import type { Author } from "../channels/activity-log";
import { refuseClosed } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import { messageById } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import { callOutside } from "../core/outside-request";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import { fillTemplate, inJson } from "../tools/fill-template";
import { addChannelTask } from "../tools/task-routes";
import { askAgent, letAgentChoose } from "./ask-agent";
import { holds } from "./expression";
import { type FlowNode, type NodeData, textIn } from "./flow";
import { innerSteps } from "./flow-faults";
import type { FlowRun } from "./flow-run";
import { loopsOf } from "./loops";

export interface StepContext {
  engine: Engine;
  run: FlowRun;
  live: LiveRun;
  /** The agent to whom the workflow belongs. */
  agent: Agent;
  node: FlowNode;
  /** Names the step in the run's record, also when it is taken up again. */
  stepId: string;
  /** What its templates can name. */
  values: { last_output: string; user_message: string; [name: string]: string };
  /** The names of the branches that lead on. */
  branches: string[];
  /** Waits until somebody answers, here or in the thread of the message that `post` makes of the question. */
  waitForAnswer(question: string, post?: () => string): Promise<string>;
}

export interface Outcome {
  output: string;
  /** For later steps, by name. */
  values?: { [name: string]: string };
  /** Decides which branch is followed; without it all are. */
  verdict?: string | boolean;
  /** Nothing comes after it: a person goes on. */
  isHandoff?: boolean;
}

type Result = Outcome | (() => Outcome);

interface StepKind {
  /** What is answered as a function is done in the write that ends the step: all of it happens once, or nothing. */
  perform(context: StepContext): Result | Promise<Result>;
  /** Writes its own entry into the run's record. */
  isRecorded?: boolean;
  /** Whether it may be done again when the engine was stopped and nobody knows what came of it. */
  mayRepeat?(data: NodeData): boolean;
}

const fill = ({ node, values }: StepContext, name: string): string => fillTemplate(textIn(node.data, name), values);

/** Workflows ask at night, too. */
const aDay = 24 * 60;

const authorOf = ({ id, name }: Agent): Author => ({ id, type: "agent", name });

function channelOf(context: StepContext): Channel {
  const channel = context.engine.channels.byId(fill(context, "channel_id").trim());
  if (!channel) throw new Error("The channel is gone.");
  refuseClosed(context.engine, channel);
  return channel;
}

/** Fills the templates in whatever a tool is given. */
function fillAll(value: unknown, values: object): unknown {
  if (typeof value === "string") return fillTemplate(value, values);
  if (Array.isArray(value)) return value.map((one) => fillAll(one, values));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, fillAll(one, values)]));
}

const isReadingMethod = (method: string) => method === "GET" || method === "HEAD";
const methodOf = (data: NodeData) => textIn(data, "method").trim().toUpperCase() || "GET";

/** What stands inside of an address cannot lead elsewhere; a whole address can come from a variable. */
function addressOf({ node, values }: StepContext): string {
  const [, whole = "", rest = ""] = /^(\{\{[^}]*\}\})?(.*)$/s.exec(textIn(node.data, "url").trim()) ?? [];
  return fillTemplate(whole, values) + fillTemplate(rest, values, (value) => encodeURIComponent(String(value ?? "")));
}

/** The body of a request with its type: a value cannot break out of the JSON in which it stands. */
function contentOf({ node, values }: StepContext): { body?: string; type?: string } {
  const template = textIn(node.data, "body_template");
  if (!template.trim() || isReadingMethod(methodOf(node.data))) return {};
  const isJson = /^\s*[{[](?!\{)/.test(template);
  return isJson
    ? { body: fillTemplate(template, values, inJson), type: "application/json" }
    : { body: fillTemplate(template, values), type: "text/plain; charset=utf-8" };
}

async function request(context: StepContext): Promise<Outcome> {
  const { engine, live, node, values } = context;
  const method = methodOf(node.data);
  const url = addressOf(context);
  const { body, type } = contentOf(context);
  const given = Object.entries(Object(fillAll(node.data.headers, values))).map(([name, value]) => [name, `${value}`]);
  const isTyped = given.some(([name = ""]) => name.toLowerCase() === "content-type");
  const headers = { ...(type && !isTyped && { "Content-Type": type }), ...Object.fromEntries(given) };
  const { letThrough } = engine;
  for (let attempt = 1; ; attempt++)
    try {
      const { status, text } = await callOutside(url, { method, headers, body, letThrough });
      return { output: text, values: { [`http_status_${node.id}`]: `${status}` } };
    } catch (error) {
      // Only what changes nothing is tried again: the other side may have done what it was asked for.
      if (!isReadingMethod(method) || attempt === 3 || !Object.hasOwn(Object(error), "code")) throw error;
      await sleep((attempt * 1000) / engine.speed, undefined, { signal: live.signal });
    }
}

const message = async (context: StepContext): Promise<Outcome> => {
  const prompt = fill(context, "prompt");
  return { output: await askAgent(context.engine, context.agent, context.live, prompt) };
};

const pass = ({ values }: StepContext): Outcome => ({ output: values.last_output });

/** How much of what came before another agent is told. */
function contextFor({ node, values, run }: StepContext): string {
  const mode = textIn(node.data, "context_sharing");
  const parts =
    mode === "full"
      ? [run.input, ...Object.entries(run.values).flatMap(([name, text]) => (name.startsWith("node_") ? text : []))]
      : mode === "summary"
        ? [run.input, values.last_output].map((text) => text.slice(0, 500))
        : [];
  const shared = [...new Set(parts.filter((text) => text.trim()))];
  return shared.length ? `\n\nWhat came before:\n\n${shared.join("\n\n")}` : "";
}

export const stepKinds: { [type: string]: StepKind } = {
  start: { perform: pass },
  end: { perform: pass },
  message: { perform: message },
  condition: {
    async perform({ engine, agent, live, node, values, branches }) {
      const question = fillTemplate(textIn(node.data, "condition"), values);
      const labels = branches.filter((label) => label.trim());
      if (!labels.length) return { output: values.last_output };
      const text = values.last_output || values.user_message;
      const { label } = await letAgentChoose(engine, agent, live, question, text, labels);
      return { output: values.last_output, verdict: label };
    },
  },
  expression_branch: {
    perform: ({ node: { data }, values }) => ({
      output: values.last_output,
      verdict: holds(textIn(data, data.expression === undefined ? "condition" : "expression"), values),
    }),
  },
  evaluate_goal: {
    async perform(context) {
      const { engine, agent, live, values } = context;
      const evidence = fill(context, "evidence") || values.last_output;
      const question = `Is this goal met? ${fill(context, "goal")}`;
      const { label, reason } = await letAgentChoose(engine, agent, live, question, evidence, ["met", "not-met"]);
      return { output: values.last_output, verdict: label === "met", values: { verify_reason: reason } };
    },
  },
  tool_call: {
    isRecorded: true,
    mayRepeat: (data) => isReading(textIn(data, "tool_name").trim()),
    async perform(context) {
      const args = { ...Object(fillAll(context.node.data.tool_args, context.values)) };
      const tool = fill(context, "tool_name").trim();
      const { result, isError } = await context.live.callTool(tool, args, context.stepId, { minutes: aDay });
      const output = typeof result === "string" ? result : JSON.stringify(result ?? "");
      if (isError) throw new Error(output);
      return { output };
    },
  },
  http_request: { perform: request, mayRepeat: (data) => isReadingMethod(methodOf(data)) },
  create_task: {
    perform: (context) => () => {
      const { engine, agent, node } = context;
      const title = fill(context, "title").trim().split("\n")[0]?.slice(0, 300) || "Untitled";
      const priorities = { low: "low", medium: "medium", high: "high", urgent: "urgent" } as const;
      const wanted = textIn(node.data, "task_priority");
      const task = addChannelTask(
        engine,
        channelOf(context),
        {
          title,
          description: fill(context, "description").slice(0, 10_000) || null,
          priority: Object.entries(priorities).find(([name]) => name === wanted)?.[1] ?? "medium",
          assignedTo: fill(context, "assign_to").trim(),
        },
        authorOf(agent),
      );
      return { output: task.id };
    },
  },
  post_message: {
    perform: (context) => () => {
      const { engine, agent, node } = context;
      const content = fill(context, "post_content");
      const parentId = fill(context, "parent_id").trim() || null;
      const { id } = postMessage(engine, { channel: channelOf(context), author: authorOf(agent), content, parentId });
      return { output: content, values: { [`message_${node.id}`]: id } };
    },
  },
  ask_user: {
    isRecorded: true,
    async perform(context) {
      const { engine, agent } = context;
      const question = fill(context, "prompt");
      const content = `${question}\n\n_Reply in this thread to answer._`;
      const post = () => postMessage(engine, { channel: channelOf(context), author: authorOf(agent), content }).id;
      const isInChannel = fill(context, "channel_id").trim() !== "";
      return { output: await context.waitForAnswer(question, isInChannel ? post : undefined) };
    },
  },
  claude_code: {
    isRecorded: true,
    async perform(context) {
      const { engine, agent } = context;
      const task = fill(context, "prompt");
      const post = () => {
        const channel = channelOf(context);
        const members = engine.channels.members(channel.id);
        // An agent that lives on somebody's computer works there with the tool itself.
        const coder = engine.agents
          .usable()
          .find(({ id, turn_host }) => turn_host === "local" && members.some(({ member_id }) => member_id === id));
        const posted = postMessage(engine, { channel, author: authorOf(agent), content: task });
        engine.store.after(() => engine.turns.call(channel, coder ?? agent, posted, task));
        return posted.id;
      };
      return { output: await context.waitForAnswer(task, post) };
    },
  },
  delegate: {
    async perform(context) {
      const { engine, live, run, values } = context;
      const child = engine.agents.findUsable(fill(context, "child_agent_id").trim());
      if (!child) throw new Error("The other agent is switched off or gone.");
      const person = run.started_by ? engine.people.byId(run.started_by) : undefined;
      if (child.restricted && !(person && engine.access.admits(person, child)))
        throw new Error(`${child.name} does not work for everybody.`);
      const wish = fill(context, "delegate_message") || values.last_output || values.user_message;
      return { output: await askAgent(engine, child, live, wish + contextFor(context)) };
    },
  },
  handoff: {
    perform: (context) => () => {
      const { engine, run, agent, node, values } = context;
      const reason = fill(context, "reason");
      const channel = run.source && engine.channels.byId(run.source.channel_id);
      const cause = run.source && messageById(engine.store, run.source.message_id);
      const priority = textIn(node.data, "priority") || "medium";
      const content = `**A person has to go on here** (${priority} priority): ${reason}`;
      const parentId = cause && (cause.parent_id ?? cause.id);
      if (channel) postMessage(engine, { channel, author: authorOf(agent), content, parentId });
      return { output: reason || values.last_output, isHandoff: true };
    },
  },
  run_loop: {
    perform(context) {
      const id = fill(context, "loop_id").trim();
      const wanted = fill(context, "loop_version").trim();
      const versions = loopsOf(context.engine.store).get(id)?.versions ?? [];
      const found = wanted ? versions.find(({ version }) => version === wanted) : versions.at(-1);
      if (!found) throw new Error(`There is no loop ${id}${wanted && ` in version ${wanted}`}.`);
      const prompt = fillTemplate(found.prompt, context.values);
      return { output: prompt, values: { [`loop_prompt_${context.node.id}`]: prompt } };
    },
  },
  parallel: {
    mayRepeat: (data) => innerSteps({ id: "", type: "parallel", position: { x: 0, y: 0 }, data }).every(isRepeatable),
    async perform(context) {
      const outcomes = await Promise.all(
        innerSteps(context.node).map((node) =>
          node.type === "message" ? message({ ...context, node }) : request({ ...context, node }),
        ),
      );
      return {
        output: outcomes.map(({ output }) => output).join("\n\n"),
        values: Object.assign({}, ...outcomes.map(({ values }) => values)),
      };
    },
  },
};

function isRepeatable({ type, data }: FlowNode): boolean {
  return stepKinds[type]?.mayRepeat?.(data) ?? true;
}
