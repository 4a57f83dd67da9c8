/*
 * Gives one agent two active workflows, stores a few loops, and adds a hook that ties the second
 * workflow to a channel. The graphs are written as short lists of steps and arrows, which drawn
 * turns into nodes and edges. fillWorkflows creates and activates them, and the hook comes last
 * because it needs the id and the hash of the activated workflow. Without the agent or the channel
 * nothing is stored.
 */
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { FlowBody, NodeData } from "../workflows/flow";
import { loopsOf } from "../workflows/loops";

/**
 * The id is what the arrows refer to, so it must not contain a space. data is spread after the
 * label and could replace it.
 */
type Step = [id: string, type: string, label: string, data?: NodeData];

/** The arrows read "from to", or "from to label". Boxes without a place are laid out by the editor. */
const drawn = (steps: Step[], arrows: string[], more: Partial<FlowBody>): FlowBody => ({
  nodes: steps.map(([id, type, label, data]) => ({ id, type, position: { x: 0, y: 0 }, data: { label, ...data } })),
  edges: arrows.map((arrow) => {
    // Splits at every space, so a label is a single word and anything after it is dropped. "frost
    // duty true" gives the edge frost-duty with the label "true"; "start forecast" gives one
    // without a label.
    const [source = "", target = "", label] = arrow.split(" ");
    return { id: `${source}-${target}`, source, target, ...(label && { label }) };
  }),
  entry_node_id: steps[0]?.[0] ?? null,
  execution_mode: "linear",
  max_iterations: null,
  ...more,
});

/**
 * The branch looks for a colon directly followed by a minus sign in the forecast's output. A value
 * written as "low":-2 matches, but one with a space after the colon does not.
 */
const morningRound = drawn(
  [
    ["start", "start", "Every morning"],
    ["forecast", "tool_call", "Tonight’s forecast", { tool_name: "forecast_grid", tool_args: {} }],
    ["frost", "expression_branch", "Any row below 0?", { expression: '{{last_output}} contains ":-"' }],
    ["duty", "message", "Who is on call?", { prompt: "Who is on call this week?" }],
    ["end", "end", "End"],
  ],
  ["start forecast", "forecast frost", "frost duty true", "duty end"],
  {},
);

/**
 * A function, because the channel's id is known only from the engine. After the answer, "true"
 * leads through the task and the text message to the report, and "false" straight to the quiet
 * message; both ways meet again at the end.
 */
const frostNight = (channel_id: string) =>
  drawn(
    [
      ["start", "start", "Frost warning"],
      [
        "ask",
        "ask_user",
        "Ask who is on call",
        { prompt: "Shall I text the growers? Answer yes or no. {{user_message}}", channel_id },
      ],
      ["yes", "expression_branch", "Yes?", { expression: "{{last_output}} contains yes" }],
      ["task", "create_task", "Look at the slope", { channel_id, title: "{{user_message}}", task_priority: "high" }],
      [
        "text",
        "tool_call",
        "Text the growers",
        { tool_name: "send_sms", tool_args: { recipients: 14, text: "{{user_message}}" } },
      ],
      ["told", "post_message", "Say who was woken", { channel_id, post_content: "All 14 growers on the slope know." }],
      ["quiet", "post_message", "Say all is well", { channel_id, post_content: "Nobody was woken. Sleep well." }],
      ["end", "end", "End"],
    ],
    ["start ask", "ask yes", "yes task true", "task text", "text told", "told end", "yes quiet false", "quiet end"],
    { execution_mode: "dag" },
  );

const loops = [
  {
    ...{ id: "compare-before-you-ask", name: "Compare before you ask" },
    versions: [
      { version: "1", prompt: "Compare the station with its neighbours. Ask a person only if two of them disagree." },
      {
        version: "2",
        prompt:
          "{{user_message}}\n\nCompare the station with its three nearest neighbours, over the same hours. Ask a person only if two of them disagree, and show both curves then.",
      },
    ],
  },
  {
    ...{ id: "write-then-cut", name: "Write, then cut by half" },
    versions: [{ version: "1", prompt: "{{last_output}}\n\nCut this by half. Keep what the grower has to do." }],
  },
];

/** An agent with two workflows: one that answers at once, and one that asks before it wakes anybody. */
export function fillWorkflows(engine: Engine, now: number): void {
  const { agents, channels, flows, hooks, store } = engine;
  const agent = agents.find("almanac");
  const channel = channels.bySlug("frost-alerts");
  // Checked before the first write, so that neither loops nor a single workflow are left behind
  // when one of the two is missing.
  if (!agent || !channel) return;
  for (const loop of loops) loopsOf(store).put("", loop);
  flows.activate(
    flows.create(
      agent.id,
      {
        ...{ name: "Morning round", description: "Reads the night ahead and says who is on call." },
        ...morningRound,
      },
      "flow_morning_round",
    ),
  );
  // The result is kept for the hook below, whose consent carries this workflow's spec_hash. The
  // writes listed there are set down by hand and match the boxes of frostNight that post, create a
  // task and send texts, so change them together.
  const frost = flows.activate(
    flows.create(
      agent.id,
      {
        ...{ name: "Frost night: who gets woken", description: "Asks in #frost-alerts before it texts the growers." },
        ...frostNight(channel.id),
      },
      "flow_frost_night",
    ),
  );
  // Paused: the channel speaks of frost all day.
  hooks.save({
    ...{ id: newId("hook"), channel_id: channel.id, flow_id: frost.id, enabled: false, message: "" },
    ...{ name: "Frost warnings", event: "post_message", conditions: { content_contains: "frost", authorType: "user" } },
    consent: {
      consentedSpecHash: frost.spec_hash ?? "",
      writes: ["Posts a message to a channel", "Creates a task: {{user_message}}", "Calls tool send_sms"],
      egress: [],
    },
    created_at: new Date(now).toISOString(),
    ...{ dispatched_count: 0, deduped_count: 0, blocked_count: 0 },
  });
}
