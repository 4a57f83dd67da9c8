/*
 * Describes as data which inputs the editor offers for a type of step, together with the help and
 * warning that go with them. The map is looked up by the step's type, and the first argument of
 * `text` and `choice` is the key of the step's field that the input edits. Nothing is executed
 * here: placeholders such as {{last_output}} are plain text for the reader, and changing a help
 * text changes nothing in how a step runs. A type without an entry yields undefined, which the
 * reader of the map has to handle.
 */
import { ASSIGNEE_TYPES, CONTEXT_SHARING_MODES, HTTP_METHODS, TASK_PRIORITIES } from "../../model";
import { choice, type FieldRow, hasBody, LOOP_WARNING, maxDepth, text } from "../fields/field-spec";

/**
 * The parts are optional because the types differ: `start` and `end` have help alone, `message`
 * has rows alone, and `run_loop` has all three.
 */
export interface StepTypeFields {
  /**
   * An entry is one field or an array that groups several, such as `method` with `url` in
   * `http_request`. The same key may serve several types: `prompt` is used by `message`,
   * `ask_user` and `claude_code`. As `typeChange` in step-edits.ts returns no more than type and
   * label, a prompt can carry over when the type changes. The keys `tool_args_text` and
   * `headers_text` are also listed in `KEPT_TEXTS` there, so renaming one means changing both
   * places.
   */
  rows?: readonly FieldRow[];
  /**
   * Set by `run_loop` alone in this map, from a constant that lives with the field helpers.
   */
  warning?: string;
  /**
   * Names the variables that a step leaves for later ones, so it has to be kept in step with the
   * engine. Parts such as <id> stand for the reader to fill in and are not replaced here.
   */
  help?: string;
}

/**
 * Options shared by the channel id fields of `create_task`, `post_message`, `ask_user` and
 * `claude_code`, so a change here reaches all four. With `as const` the type of `suggests` stays
 * the literal "channels" instead of widening to string. `delegate` writes its own options because
 * it suggests agents.
 */
const channels = { mono: true, suggests: "channels" } as const;

/** The fields of each type of step, and what the engine does with it. */
export const STEP_TYPE_FIELDS: ReadonlyMap<string, StepTypeFields> = new Map<string, StepTypeFields>([
  ["start", { help: "Entry point — configure how this flow is triggered in the Trigger panel above." }],
  ["message", { rows: [text("prompt", "Prompt — supports {{variable}} interpolation", { rows: 3 })] }],
  [
    "condition",
    {
      rows: [
        text("condition", "Condition expression — the LLM picks the matching branch. Supports {{variable}}", {
          rows: 2,
        }),
      ],
    },
  ],
  [
    "expression_branch",
    {
      rows: [
        text("expression", 'Expression, e.g. {{http_status_x}} == 200  •  {{last_output}} contains "error"', {
          mono: true,
        }),
      ],
      help: "Deterministic (no LLM). Ops: == != > < >= <=, contains, not contains, startswith, endswith, is empty, is not empty. Routes the result to the true/false branch.",
    },
  ],
  [
    "evaluate_goal",
    {
      rows: [
        text("goal", "Goal — the success criterion the LLM judge tests. Supports {{variable}}", { rows: 2 }),
        text("evidence", "Evidence template (optional) — defaults to {{last_output}}", { mono: true }),
      ],
      help: "An LLM judges the evidence against the goal and routes to the met/not-met branch. Exposes {{verify_reason}} downstream — wire the not-met branch back to a producer to retry until met.",
    },
  ],
  [
    "tool_call",
    {
      rows: [
        text("tool_name", "Tool name"),
        text("tool_args_text", 'Tool args JSON — e.g. { "key": "value" }', {
          rows: 3,
          mono: true,
          jsonError: "Invalid JSON — must be a JSON object.",
        }),
      ],
    },
  ],
  [
    "http_request",
    {
      rows: [
        [
          choice("method", HTTP_METHODS, { otherwise: "GET" }),
          text("url", "https://api.example.com/search?q={{last_output}}", { mono: true }),
        ],
        text("headers_text", 'Headers JSON — e.g. { "Authorization": "Bearer {{token}}" }', {
          rows: 2,
          mono: true,
          jsonError: "Invalid JSON — headers must be a JSON object.",
        }),
        text("body_template", 'Request body (templated) — e.g. { "text": "{{last_output}}" }', {
          rows: 3,
          mono: true,
          isShown: hasBody,
        }),
      ],
      help: "Deterministic, SSRF-guarded. Response body → {{last_output}}, status → {{http_status_<id>}}. 10s timeout.",
    },
  ],
  [
    "create_task",
    {
      rows: [
        text("channel_id", "Target channel id (e.g. ch_… ) — supports {{variable}}", channels),
        text("title", "Task title — supports {{variable}}"),
        text("description", "Task description (optional) — supports {{variable}}", { rows: 2 }),
        [
          choice("task_priority", TASK_PRIORITIES, { otherwise: "medium" }),
          text("assign_to", "Assignee id (optional)", { mono: true }),
          choice("assign_type", ASSIGNEE_TYPES, { none: "type…" }),
        ],
      ],
      help: "Creates a channel task (as this flow's agent). New task id → {{last_output}}.",
    },
  ],
  [
    "post_message",
    {
      rows: [
        text("channel_id", "Target channel id (e.g. ch_… ) — supports {{variable}}", channels),
        text("post_content", "Message to post (defaults to {{last_output}}) — supports {{variable}}", { rows: 3 }),
        text("parent_id", "Thread parent message id (optional) — supports {{variable}}", { mono: true }),
      ],
      help: "Posts as this flow's agent. No hooks / no agent auto-response (won't loop). Posted id → {{message_<id>}}.",
    },
  ],
  [
    "ask_user",
    {
      rows: [
        text("prompt", "Question for the human — supports {{variable}}", { rows: 3 }),
        text(
          "channel_id",
          "Ask in channel id (optional, e.g. ch_… — reply there resumes the flow) — supports {{variable}}",
          channels,
        ),
      ],
      help: "Pauses the run for a human answer (answer in the Runs cockpit, or — with a channel id — by replying in that channel). Answer → {{last_output}}. Runs on the durable lane (auto-enabled on Run).",
    },
  ],
  [
    "claude_code",
    {
      rows: [
        text("prompt", "Task for Claude Code — supports {{variable}}", { rows: 3 }),
        text(
          "channel_id",
          "Channel id (required, e.g. ch_… — the hub replies through it) — supports {{variable}}",
          channels,
        ),
      ],
      help: "Dispatches the task to a live Claude Code session (Brisko hub) + pauses; the reply resumes the run as {{last_output}}. Runs on the durable lane (auto-enabled on Run).",
    },
  ],
  [
    "delegate",
    {
      rows: [
        text("child_agent_id", "Child agent id (e.g. agent_… ) — supports {{variable}}", {
          mono: true,
          suggests: "agents",
        }),
        text(
          "delegate_message",
          "Message to the agent (optional, defaults to {{last_output}}) — supports {{variable}}",
          { rows: 2 },
        ),
        [
          choice("context_sharing", CONTEXT_SHARING_MODES, {
            otherwise: "none",
            title: "How much parent context to share",
            // Changes the text of an option and not its value: the mode "none" reads "context:
            // none". The prefix says what the bare word is about, in a row that also holds
            // `maxDepth`.
            textOf: (mode) => `context: ${mode}`,
          }),
          maxDepth,
        ],
      ],
      help: "Hands this step to another agent (bridges to multi-agent). Reply → {{last_output}}.",
    },
  ],
  [
    "handoff",
    {
      rows: [
        text("reason", "Handoff reason — supports {{variable}}", { rows: 2 }),
        choice("priority", TASK_PRIORITIES, { otherwise: "medium" }),
      ],
    },
  ],
  [
    "run_loop",
    {
      rows: [
        text("loop_id", "Loop id — the Wendrel Library card to run (ask @loops to search)", { mono: true }),
        text("loop_version", "Version (optional) — blank uses the latest", { mono: true }),
      ],
      warning: LOOP_WARNING,
      help: "Prompt lands in {{last_output}} and {{loop_prompt_<id>}} for downstream steps.",
    },
  ],
  ["end", { help: "No additional fields for end steps." }],
]);
