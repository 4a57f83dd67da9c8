/*
 * Tells, for each type of node, which fields its item shows and which help or warning stands with
 * them. It is plain data: FlowNodeItem looks up a node's type, hands the rows to FlowFields and
 * puts the warning above the help. The first argument of a text or choice is the key under which
 * the value lies in the node's data, so changing it here would cut existing nodes off from what
 * they hold. A new type needs an entry here to get fields; without one its item has only the name,
 * the type and the buttons.
 */
import type { ReactNode } from "react";
import { ASSIGNEE_TYPES, CONTEXT_SHARING_MODES, HTTP_METHODS, TASK_PRIORITIES } from "../../model";
import { choice, type FieldRow, hasBody, LOOP_WARNING, maxDepth, text } from "../fields/field-spec";

/**
 * One entry of the table. Only the rows are required, and the order in which they are listed is
 * the order in which they are handed on. The type of a node is the map's key and isn't repeated
 * inside the entry.
 */
export interface NodeTypeFields {
  /**
   * A nested array is one row with several fields, as with the method and the url of http_request.
   * Two keys are also known to node-values: headers_text and tool_args_text, whose text is parsed
   * on each edit into headers and tool_args. Renaming one only here would leave the parsed object
   * behind the text. An expression_branch with no expression shows its condition instead.
   */
  rows: readonly FieldRow[];
  /**
   * Plain text, drawn with a warning sign in front of it. Only run_loop sets one.
   */
  warning?: string;
  /**
   * A node and not a string, because most of these texts hold bold words and code.
   */
  help?: ReactNode;
}

/**
 * Shared by the channel fields of create_task, post_message, ask_user and claude_code, so that
 * they look and suggest alike. The const assertion keeps "channels" a literal type; otherwise it
 * would widen to string.
 */
const channels = { mono: true, suggests: "channels" } as const;
/**
 * The braces stand inside a string because JSX would read bare ones as an expression.
 */
const last = <code>{"{{last_output}}"}</code>;
/**
 * Here the string also keeps the angle brackets from being read as a tag.
 */
const ofNode = <code>{"{{node_<id>}}"}</code>;

/** The fields of each type of node, and what the engine does with it. */
export const NODE_TYPE_FIELDS: ReadonlyMap<string, NodeTypeFields> = new Map<string, NodeTypeFields>([
  ["message", { rows: [text("prompt", "LLM prompt (use {{node_<id>}} to read upstream outputs)", { rows: 2 })] }],
  [
    "http_request",
    {
      rows: [
        [
          choice("method", HTTP_METHODS.slice(0, 5), { otherwise: "GET" }),
          text("url", "https://… (templated with {{vars}})", { mono: true }),
        ],
        text("headers_text", 'headers JSON (optional), e.g. {"Authorization":"Bearer {{token}}"}', {
          rows: 2,
          mono: true,
          jsonError: "Invalid JSON — headers must be a JSON object.",
        }),
        text("body_template", "request body (templated)", { rows: 2, mono: true, isShown: hasBody }),
      ],
    },
  ],
  [
    "expression_branch",
    {
      rows: [text("expression", "condition, e.g. {{http_status_<node id>}} == 200", { mono: true })],
      help: (
        <>
          Deterministic — operators <code>contains</code>, <code>==</code>, <code>!=</code>, <code>&gt;</code>,{" "}
          <code>&gt;=</code>, <code>startswith</code>, <code>is empty</code> … against {ofNode} / {last}. Label its two
          out-edges <b>true</b> and <b>false</b>.
        </>
      ),
    },
  ],
  [
    "condition",
    {
      rows: [
        text("condition", "ask the model which branch to take, e.g. Is this urgent? Answer urgent or normal.", {
          rows: 2,
        }),
      ],
      help: (
        <>
          LLM-judged — the model reads the context and picks ONE out-edge by its <b>label</b>. Give each out-edge a
          distinct label (e.g. <code>urgent</code> / <code>normal</code>); the not-taken branch is skipped. Use{" "}
          <b>Branch (if/else)</b> instead when a deterministic rule works.
        </>
      ),
    },
  ],
  [
    "evaluate_goal",
    {
      rows: [
        text("goal", "Goal — the success criterion the LLM judge tests (supports {{vars}})", { rows: 2 }),
        text("evidence", "Evidence template (optional) — defaults to {{last_output}}", { mono: true }),
      ],
      help: (
        <>
          LLM verify — a judge scores the evidence against the goal and routes to the <b>met</b> or <b>not-met</b>{" "}
          out-edge. Exposes <code>{"{{verify_reason}}"}</code> / {ofNode} downstream. Wire the <b>not-met</b> edge back
          to a producer to retry until met.
        </>
      ),
    },
  ],
  [
    "create_task",
    {
      rows: [
        [
          text("channel_id", "channel id (e.g. ch_…)", channels),
          choice("task_priority", TASK_PRIORITIES, { otherwise: "medium" }),
        ],
        text("title", "task title (templated with {{vars}})"),
        text("description", "description (optional, templated)", { rows: 2 }),
        [
          text("assign_to", "assignee id (optional)", { mono: true }),
          choice("assign_type", ASSIGNEE_TYPES, { none: "type…" }),
        ],
      ],
    },
  ],
  [
    "post_message",
    {
      rows: [
        text("channel_id", "channel id (e.g. ch_…)", channels),
        text("post_content", "message content — defaults to {{last_output}}", { rows: 2 }),
        text("parent_id", "parent message id (optional — thread reply)", { mono: true }),
      ],
    },
  ],
  [
    "ask_user",
    {
      rows: [
        text("prompt", "question for the human (templated with {{vars}})", { rows: 2 }),
        text("channel_id", "ask in channel id (optional, e.g. ch_… — reply there resumes the flow)", channels),
      ],
      help: (
        <>
          Pauses the run for a human answer (answer in the <b>Runs</b> cockpit, or — with a channel id — by replying in
          that channel). The answer becomes {last}. Runs on the <b>durable</b> lane (auto-enabled on Run).
        </>
      ),
    },
  ],
  [
    "claude_code",
    {
      rows: [
        text("prompt", "task for Claude Code (templated with {{vars}})", { rows: 2 }),
        text("channel_id", "channel id (required, e.g. ch_… — the hub replies through it)", channels),
      ],
      help: (
        <>
          Dispatches the task to a live <b>Claude Code</b> session (Brisko hub) + pauses; the reply resumes the run as{" "}
          {last}. Needs a channel id (where the hub replies). Runs on the <b>durable</b> lane (auto-enabled on Run).
        </>
      ),
    },
  ],
  [
    "delegate",
    {
      rows: [
        text("child_agent_id", "child agent id (agent_…)", { mono: true, suggests: "agents" }),
        text("delegate_message", "message to the child — defaults to {{last_output}}", { rows: 2 }),
        [
          choice("context_sharing", CONTEXT_SHARING_MODES, {
            otherwise: "none",
            // Puts the word in front because a bare "none" wouldn't tell what it is about: "none"
            // becomes "context: none".
            textOf: (mode) => `context: ${mode}`,
          }),
          maxDepth,
        ],
      ],
    },
  ],
  [
    "tool_call",
    {
      rows: [
        text("tool_name", "tool name (one of the agent's tools)"),
        text("tool_args_text", 'args JSON, e.g. {"q":"{{last_output}}"}', {
          rows: 2,
          mono: true,
          jsonError: "Invalid JSON — must be a JSON object.",
        }),
      ],
    },
  ],
  [
    "handoff",
    {
      rows: [
        [
          text("reason", "reason (shown to the human, templated)"),
          choice("priority", TASK_PRIORITIES, { otherwise: "medium" }),
        ],
      ],
      help: (
        <>
          Escalates to a human and <b>terminates</b> the flow — every node after it is skipped. (Needs a conversation
          context; in a standalone run the escalation isn't recorded but the flow still stops.)
        </>
      ),
    },
  ],
  [
    "run_loop",
    {
      rows: [
        text("loop_id", "loop id — the Wendrel card to run (ask @loops to search)", { mono: true }),
        text("loop_version", "version (optional) — blank uses the latest", { mono: true }),
      ],
      warning: LOOP_WARNING,
      help: (
        <>
          Prompt lands in {last} / <code>{"{{loop_prompt_<id>}}"}</code> for downstream nodes.
        </>
      ),
    },
  ],
]);
