/*
 * Maps the type of a workflow step to the code that performs it. A step fills its texts from the
 * values gathered so far and answers with an output, which the next step finds as `last_output`,
 * and sometimes with named values or a verdict that picks the branch. Steps that ask an agent,
 * call a tool or wait for a person do so while they are performed; those that create a task, post
 * a message or hand over answer with a function instead, so that their writing belongs to the
 * write that ends the step. Steps that merely decide pass the last output on unchanged.
 */
import { isReading } from "../agents/tools";
import type { Author } from "../channels/activity-log";
import { refuseClosed } from "../channels/channel-access";
import type { Channel } from "../channels/channels";
import { messageById } from "../channels/messages";
import { postMessage } from "../channels/post-message";
import type { Agent } from "../people/agents";
import { fillTemplate } from "../tools/fill-template";
import { addChannelTask } from "../tools/task-routes";
import { askAgent, letAgentChoose } from "./ask-agent";
import { holds } from "./expression";
import { type FlowNode, testOf, textIn } from "./flow";
import { innerSteps } from "./flow-faults";
import { isReadingRequest, request } from "./http-request";
import { loopsOf } from "./loops";
import { assigneeIn, channelNamed } from "./named";
import { asking, fill, fillAll, type Outcome, type StepContext, type StepKind } from "./step-kind";

/** Workflows ask at night, too. */
const aDay = 24 * 60;

const authorOf = ({ id, name }: Agent): Author => ({ id, type: "agent", name });

/**
 * Looks the channel up at the moment of writing, so one that was removed or closed while the run
 * was under way is noticed. A direct message counts as gone, because `channelNamed` does not give
 * it out.
 */
function channelOf(context: StepContext): Channel {
  const channel = channelNamed(context.engine, fill(context, "channel_id"));
  if (!channel) throw new Error("The channel is gone.");
  refuseClosed(context.engine, channel);
  return channel;
}

const message = async (context: StepContext): Promise<Outcome> => {
  const prompt = fill(context, "prompt");
  return { output: await askAgent(context.engine, context.agent, context.live, prompt) };
};

const pass = ({ values }: StepContext): Outcome => ({ output: values.last_output });

/** How much of what came before another agent is told. */
function contextFor({ node, values, run }: StepContext): string {
  const mode = textIn(node.data, "context_sharing");
  // "full" shares the input and the values whose names start with `node_`; "summary" shares the
  // first 500 characters each of the input and the last output; any other mode shares nothing.
  const parts =
    mode === "full"
      ? [run.input, ...Object.entries(run.values).flatMap(([name, text]) => (name.startsWith("node_") ? text : []))]
      : mode === "summary"
        ? [run.input, values.last_output].map((text) => text.slice(0, 500))
        : [];
  // The last output may be the input itself; the set keeps it from being told twice.
  const shared = [...new Set(parts.filter((text) => text.trim()))];
  return shared.length ? `\n\nWhat came before:\n\n${shared.join("\n\n")}` : "";
}

export const stepKinds: { [type: string]: StepKind } = {
  start: { phase: "planning", perform: pass },
  end: { phase: "planning", perform: pass },
  message: { phase: "researching", perform: message },
  condition: {
    phase: "planning",
    async perform({ engine, agent, live, node, values, branches }) {
      const question = fillTemplate(textIn(node.data, "condition"), values);
      const labels = branches.filter((label) => label.trim());
      // With no named branch there is nothing to choose, so no agent is asked and, without a
      // verdict, all arrows are followed.
      if (!labels.length) return { output: values.last_output };
      const text = values.last_output || values.user_message;
      const { label } = await letAgentChoose(engine, agent, live, question, text, labels);
      return { output: values.last_output, verdict: label };
    },
  },
  expression_branch: {
    phase: "planning",
    // Needs no agent. If `{{last_output}} contains yes` holds, arrows labelled true, yes or met
    // are followed, as are those without a label.
    perform: ({ node: { data }, values }) => ({
      output: values.last_output,
      verdict: holds(testOf(data), values),
    }),
  },
  evaluate_goal: {
    phase: "verification",
    async perform(context) {
      const { engine, agent, live, values } = context;
      const evidence = fill(context, "evidence") || values.last_output;
      const question = `Is this goal met? ${fill(context, "goal")}`;
      const { label, reason } = await letAgentChoose(engine, agent, live, question, evidence, ["met", "not-met"]);
      // The verdict is a boolean rather than the label, so arrows named yes and no work here as
      // well as met and not-met.
      return { output: values.last_output, verdict: label === "met", values: { verify_reason: reason } };
    },
  },
  tool_call: {
    isRecorded: true,
    mayRepeat: (data) => isReading(textIn(data, "tool_name").trim()),
    async perform(context) {
      // A step without `tool_args` yields undefined here; `Object` turns that into an empty
      // object, so the tool still gets arguments.
      const args = { ...Object(fillAll(context.node.data.tool_args, context.values)) };
      const tool = fill(context, "tool_name").trim();
      const { result, isError } = await context.live.callTool(tool, args, context.stepId, { minutes: aDay });
      // `JSON.stringify` gives undefined for undefined, hence the fallback: a tool that returns
      // nothing leaves the two characters `""` as output.
      const output = typeof result === "string" ? result : JSON.stringify(result ?? "");
      // Thrown, so that the text of an error does not reach the next step as if it were a result.
      if (isError) throw new Error(output);
      return { output };
    },
  },
  http_request: { perform: request, mayRepeat: (data) => isReadingRequest(data) },
  create_task: {
    perform: (context) => () => {
      const { engine, agent, node } = context;
      // Only the first line counts, cut to 300 characters: "Fix it\nsoon" becomes "Fix it", and a
      // blank title "Untitled".
      const title = fill(context, "title").trim().split("\n")[0]?.slice(0, 300) || "Untitled";
      const priorities = { low: "low", medium: "medium", high: "high", urgent: "urgent" } as const;
      // Has to match a name exactly: "High" is not found below and falls back to medium.
      const wanted = textIn(node.data, "task_priority");
      const channel = channelOf(context);
      const task = addChannelTask(
        engine,
        channel,
        {
          title,
          description: fill(context, "description").slice(0, 10_000) || null,
          priority: Object.entries(priorities).find(([name]) => name === wanted)?.[1] ?? "medium",
          // Whoever has left since leaves the task to the others.
          assignedTo: assigneeIn(engine, channel.id, fill(context, "assign_to"), node.data)?.member_id,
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
      // The id goes out under the step's own name, so that a later step can reply in the thread by
      // giving `{{message_…}}` as its `parent_id`.
      return { output: content, values: { [`message_${node.id}`]: id } };
    },
  },
  ask_user: {
    isRecorded: true,
    async perform(context) {
      const { engine, agent } = context;
      const question = fill(context, "prompt");
      const content = `${question}\n\n_Reply in this thread to answer._`;
      const post = () =>
        postMessage(engine, { channel: channelOf(context), author: authorOf(agent), content, metadata: asking }).id;
      // Checked beforehand because `channelOf` throws on an empty name. Without a channel, the
      // question is not posted and waits for its answer in the run alone.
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
        // The first usable local agent among the channel's members gets the task; if there is
        // none, the workflow's own agent does.
        const members = engine.channels.members(channel.id);
        // An agent that lives on somebody's computer works there with the tool itself.
        const coder = engine.agents
          .usable()
          .find(({ id, turn_host }) => turn_host === "local" && members.some(({ member_id }) => member_id === id));
        const posted = postMessage(engine, { channel, author: authorOf(agent), content: task, metadata: asking });
        // The turn refers to the posted message, so the message has to exist first. Its id is
        // handed back because replies in its thread are the answer that the step waits for.
        engine.turns.call(channel, coder ?? agent, posted, task);
        return posted.id;
      };
      return { output: await context.waitForAnswer(task, post) };
    },
  },
  delegate: {
    phase: "researching",
    async perform(context) {
      const { engine, live, run, values } = context;
      const child = engine.agents.findUsable(fill(context, "child_agent_id").trim());
      if (!child) throw new Error("The other agent is switched off or gone.");
      // A run that nobody started has no person to admit, so a restricted agent refuses it.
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
      // If the cause is itself a reply, its parent is taken, so the notice lands in the same
      // thread. A run without a source posts nothing but is still handed over.
      const parentId = cause && (cause.parent_id ?? cause.id);
      if (channel) postMessage(engine, { channel, author: authorOf(agent), content, parentId });
      return { output: reason || values.last_output, isHandoff: true };
    },
  },
  run_loop: {
    phase: "planning",
    perform(context) {
      const id = fill(context, "loop_id").trim();
      const wanted = fill(context, "loop_version").trim();
      const versions = loopsOf(context.engine.store).get(id)?.versions ?? [];
      // Versions are kept oldest first, so the last is the newest. A version that is asked for
      // must match exactly; there is no falling back to another.
      const found = wanted ? versions.find(({ version }) => version === wanted) : versions.at(-1);
      if (!found) throw new Error(`There is no loop ${id}${wanted && ` in version ${wanted}`}.`);
      const prompt = fillTemplate(found.prompt, context.values);
      // No agent is asked here: the filled prompt is the output, for a later step to use.
      return { output: prompt, values: { [`loop_prompt_${context.node.id}`]: prompt } };
    },
  },
  parallel: {
    // `innerSteps` wants a whole node while only the data is at hand, so id and position are
    // blanks. One inner step that may not be repeated rules out the whole.
    mayRepeat: (data) => innerSteps({ id: "", type: "parallel", position: { x: 0, y: 0 }, data }).every(isRepeatable),
    async perform(context) {
      // The inner steps start together from the same values, so none sees another's output. One
      // failure fails the whole step, though the others are not stopped by it.
      const outcomes = await Promise.all(
        innerSteps(context.node).map((node) =>
          node.type === "message" ? message({ ...context, node }) : request({ ...context, node }),
        ),
      );
      // Outputs are joined in the order of the list, not of finishing. Where two steps set the
      // same name, the later in the list wins.
      return {
        output: outcomes.map(({ output }) => output).join("\n\n"),
        values: Object.assign({}, ...outcomes.map(({ values }) => values)),
      };
    },
  },
};

function isRepeatable({ type, data }: FlowNode): boolean {
  // A kind that says nothing, such as `message`, counts as repeatable here.
  return stepKinds[type]?.mayRepeat?.(data) ?? true;
}
