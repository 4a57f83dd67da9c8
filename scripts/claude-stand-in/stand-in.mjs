// A program in the place of Claude Code, for tests and for trying the screens. README.md lists what it can be told.
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { text } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { callWorkspaceTool, openTranscript } from "./hosted-turn.mjs";
import { readSteps } from "./steps.mjs";
import { isRefused, runTool } from "./tools.mjs";

const args = process.argv.slice(2);
/**
 * The argument after the flag, whatever it is; undefined if the flag is absent or stands last.
 */
const optionOf = (flag) => {
  const at = args.indexOf(flag);
  return at < 0 ? undefined : args[at + 1];
};

/** What a line can tell it to do besides using a tool. `say` writes to whoever listens. */
const ACTS = {
  say: (rest, say) => say(rest),
  async flood(rest, say) {
    // 22 characters 50 times make 1,100. The default of 100,000 is thus 90 whole pieces and a last
    // one cut to 1,000; waiting for each keeps them from piling up in memory.
    const piece = "All work and no play. ".repeat(50);
    for (let left = Number(rest) || 100_000; left > 0; left -= piece.length) await say(piece.slice(0, left));
  },
  // In seconds; without a number, or with 0, it is one second.
  wait: (rest) => sleep((Number(rest) || 1) * 1000),
  // The interval keeps Node.js running, which a promise that never settles would not do by itself.
  hang: () => new Promise(() => setInterval(() => {}, 60_000)),
  "ignore signals"() {
    // A listener replaces the signal's default of ending the process. SIGKILL can't be caught and
    // still works.
    for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, () => {});
  },
  async "leave a child"(_rest, say) {
    const { spawn } = await import("node:child_process");
    // With its streams ignored, the child doesn't hold the output open. It isn't detached from the
    // event loop, so in print mode this program stays as long as the child does.
    const child = spawn(process.execPath, ["-e", "setInterval(() => {}, 60000)"], { stdio: "ignore" });
    await say(`It runs as ${child.pid}.`);
  },
  fail(rest) {
    // In a conversation this becomes the turn's error result; in print mode nothing catches it and
    // the process fails.
    throw new Error(rest || "It failed, as it was told to.");
  },
  // "die 3" exits with 3, but "die" and "die 0" both exit with 1, because 0 counts as missing.
  die: (rest) => process.exit(Number(rest) || 1),
  "sign out"() {
    // Exits only once the message has been written. The promise below never settles, so no further
    // step runs meanwhile.
    process.stderr.write("Not logged in · Please run /login\n", () => process.exit(1));
    return new Promise(() => {});
  },
};

/** Print mode, as an agent that is hosted on this computer uses it: one prompt, one reply, no tool of the machine. */
async function answerOnce() {
  // Reads to the end of the input, so nothing happens until the caller closes it.
  const prompt = await text(process.stdin);
  const resumed = optionOf("--resume");
  const transcript = openTranscript(resumed ?? optionOf("--session-id"));
  // Only `--resume` demands a conversation that exists; `--session-id` may name a new one.
  if (resumed && !transcript.exists()) process.exit(1);
  // Counted before this prompt is added, so the first turn gives 0 and the second 1, which the
  // reply shows as "(1 earlier)".
  const before = transcript.turns();
  transcript.add({ prompt });
  const config = optionOf("--mcp-config");
  const allowed = (optionOf("--allowedTools") ?? "").split(",");
  const say = (piece) => new Promise((resolve) => process.stdout.write(piece, resolve));
  const steps = readSteps(prompt);
  for (const { act, rest, tool, input } of steps) {
    // A step is either an act or a tool call. A tool must stand in `--allowedTools` under its
    // exact name and needs a server configuration; without either the reply says so and the next
    // step follows.
    if (act) await ACTS[act](rest, say);
    else if (!config || !allowed.includes(tool)) await say(`I may not use ${tool}. `);
    else await say(await callWorkspaceTool(JSON.parse(readFileSync(config, "utf8")), tool, input));
  }
  if (steps.length === 0) await say(`${before ? `(${before} earlier) ` : ""}You wrote: ${prompt.trim()}`);
}

/** Conversation mode: lines of JSON both ways, and nothing is done before the host has been asked. */
async function converse() {
  const session = randomUUID();
  const settings = JSON.parse(optionOf("--settings") ?? "{}");
  const { ask = [], deny = [] } = settings.permissions ?? {};
  let hooks = [];
  // Turns hang on this chain and run one at a time, while the loop below goes on reading. It has
  // to, as a running turn may wait for an answer that arrives there.
  let turns = Promise.resolve();
  // Questions to the host by request id, each with the functions that settle its promise.
  const waiting = new Map();

  const tell = (line) =>
    new Promise((resolve) => process.stdout.write(`${JSON.stringify({ session_id: session, ...line })}\n`, resolve));
  const askHost = (request) => {
    const id = randomUUID();
    // Entered before the question is sent, so that its answer finds it.
    const answered = new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
    void tell({ type: "control_request", request_id: id, request });
    return answered;
  };
  const stream = (event) => tell({ type: "stream_event", event, parent_tool_use_id: null, uuid: randomUUID() });
  const say = (piece) =>
    stream({ type: "content_block_delta", index: 0, delta: { type: "text_delta", text: `${piece}` } });

  /** Gives the reason of a refusal, and the input with which to go on otherwise. */
  async function mayUse(tool, input, id) {
    const event = { hook_event_name: "PreToolUse", session_id: session, cwd: process.cwd(), transcript_path: "" };
    const about = { ...event, tool_name: tool, tool_input: input, tool_use_id: id };
    // A tool under `ask` needs the host's consent even if it only reads.
    let mustAsk = ask.includes(tool);
    // Hooks are asked in turn and the first "deny" decides. "ask" only adds the question to the
    // host, and any other answer doesn't spare it.
    for (const callback_id of hooks) {
      const answer = await askHost({ subtype: "hook_callback", callback_id, input: about, tool_use_id: id });
      const decision = answer?.hookSpecificOutput?.permissionDecision;
      if (decision === "deny") return { refusal: "A hook refused it." };
      mustAsk ||= decision === "ask";
    }
    // Comes after the hooks, so they also hear of calls that a rule denies.
    if (isRefused(tool, input, deny)) return { refusal: "Permission to use it has been denied." };
    // These only read, so they pass without a question unless a rule or a hook wants one.
    if (!mustAsk && ["Read", "Glob", "Grep"].includes(tool)) return { input };
    const answer = await askHost({
      subtype: "can_use_tool",
      tool_name: tool,
      input,
      tool_use_id: id,
      permission_suggestions: [
        { type: "addRules", rules: [{ toolName: tool }], behavior: "allow", destination: "session" },
      ],
    });
    // The host may allow the call with another input, which then replaces the one that was asked
    // for.
    return answer?.behavior === "allow" ? { input: answer.updatedInput ?? input } : { refusal: answer?.message };
  }

  async function takeTurn(prompt) {
    const started = Date.now();
    const denials = [];
    await tell({
      type: "system",
      subtype: "init",
      cwd: process.cwd(),
      tools: ["Bash", "Read", "Write", "Edit", "Glob", "Grep"],
      mcp_servers: [],
      model: "stand-in",
      permissionMode: "default",
      slash_commands: [],
      skills: [],
      plugins: [],
      output_style: "default",
      apiKeySource: "none",
      claude_code_version: "0.0.0",
      uuid: randomUUID(),
    });
    // The message of what broke the turn off, or null; it decides the form of the result at the
    // end.
    let failure = null;
    try {
      // Read inside the `try`, so malformed JSON in a "call" line fails the turn and not the
      // program.
      for (const { act, rest, tool, input } of readSteps(prompt, { showAround: true })) {
        if (act) {
          await ACTS[act](rest, say);
          continue;
        }
        // The prefix and the first 24 of the 32 hexadecimal digits in a UUID.
        const id = `toolu_${randomUUID().replaceAll("-", "").slice(0, 24)}`;
        const use = { type: "tool_use", id, name: tool };
        // Announces the call with an empty input; the whole one follows in the assistant's
        // message, under the same id.
        await stream({ type: "content_block_start", index: 1, content_block: { ...use, input: {} } });
        const message = { id: randomUUID(), type: "message", role: "assistant", model: "stand-in" };
        const content = [{ ...use, input }];
        await tell({
          type: "assistant",
          message: { ...message, content },
          parent_tool_use_id: null,
          uuid: randomUUID(),
        });
        const verdict = await mayUse(tool, input, id);
        if (verdict.refusal) denials.push({ tool_name: tool, tool_use_id: id, tool_input: input });
        // A refusal becomes an error result of this one call, and the turn goes on with its next
        // step.
        const done = verdict.refusal
          ? { content: verdict.refusal, is_error: true }
          : await runTool(tool, verdict.input, deny);
        const result = { type: "tool_result", tool_use_id: id, ...done };
        await tell({ type: "user", message: { role: "user", content: [result] }, parent_tool_use_id: null });
      }
    } catch (error) {
      failure = error.message;
    }
    // Sent after a failure too, so the host learns that the turn is over.
    await tell({
      type: "result",
      subtype: failure === null ? "success" : "error_during_execution",
      is_error: failure !== null,
      ...(failure === null ? { result: "" } : { errors: [failure] }),
      duration_ms: Date.now() - started,
      duration_api_ms: 0,
      num_turns: 1,
      stop_reason: null,
      total_cost_usd: 0,
      usage: {},
      modelUsage: {},
      permission_denials: denials,
      uuid: randomUUID(),
    });
  }

  // Doesn't wait for the turns it starts. The loop ends when the host closes the input.
  for await (const line of createInterface({ input: process.stdin })) {
    const message = JSON.parse(line);
    if (message.type === "control_response") {
      const { request_id, subtype, response, error } = message.response;
      // An answer with an unknown id is ignored. An error rejects the question, which fails the
      // turn that waits for it.
      if (subtype === "success") waiting.get(request_id)?.resolve(response);
      else waiting.get(request_id)?.reject(new Error(error));
      waiting.delete(request_id);
    } else if (message.type === "control_request") {
      const { subtype, hooks: given } = message.request;
      // Matchers are flattened and what they match is not looked at: [{ids a, b}, {ids c}] gives
      // a, b, c, and all are asked about every tool.
      if (subtype === "initialize") hooks = (given?.PreToolUse ?? []).flatMap((matcher) => matcher.hookCallbackIds);
      const known = { commands: [], agents: [], output_style: "default", available_output_styles: [], models: [] };
      // Any other request is answered as a success with nothing in it.
      const response = subtype === "initialize" ? { ...known, account: {} } : {};
      await tell({
        type: "control_response",
        response: { subtype: "success", request_id: message.request_id, response },
      });
    } else if (message.type === "user") {
      const { content } = message.message;
      const prompt = typeof content === "string" ? content : content.map((block) => block.text ?? "").join("\n");
      turns = turns.then(() => takeTurn(prompt));
    }
  }
  // Whoever asked has gone, so nothing that waits for an answer will get one.
  await Promise.race([turns, sleep(2_000)]);
  // Needed because a hanging act or a child left running would keep the process alive.
  process.exit(0);
}

if (args.includes("--version")) console.log("0.0.0 (stand-in for Claude Code)");
else if (args.includes("-p") || args.includes("--print")) await answerOnce();
else if (optionOf("--input-format") === "stream-json") await converse();
else {
  const readme = new URL("README.md", import.meta.url);
  if (existsSync(readme)) console.log(readFileSync(readme, "utf8"));
}
