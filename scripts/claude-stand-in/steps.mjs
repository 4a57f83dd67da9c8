// What the lines of a prompt tell the stand-in to do.

const TOOLS = [
  [/^read (\S+)$/, (path) => ["Read", { file_path: path }]],
  [/^find (\S+)$/, (pattern) => ["Glob", { pattern }]],
  [/^search (\S+)$/, (pattern) => ["Grep", { pattern }]],
  [
    /^write ([^:]+): (.*)$/,
    (path, content) => ["Write", { file_path: path, content: content.replaceAll("\\n", "\n") }],
  ],
  [
    /^edit ([^:]+): (.*) => (.*)$/,
    (path, old_string, new_string) => ["Edit", { file_path: path, old_string, new_string }],
  ],
  [/^run (.+)$/, (command) => ["Bash", { command, description: "" }]],
  [/^call (\S+) ?(\{.*\})?$/, (tool, input) => [tool, JSON.parse(input ?? "{}")]],
];
/**
 * The word must end where the act's name does: "wait 3" gives "wait" and "3", while "waiting" is
 * no act. Without more text the rest is empty.
 */
const ACT = /^(say|flood|wait|hang|ignore signals|leave a child|fail|die|sign out)\b ?(.*)$/;

/**
 * Shows text, a search, a written file and a command in one turn; the last two make the
 * conversation ask the host.
 */
const aroundTheFolder = (prompt) => [
  {
    act: "say",
    rest: "I am a stand-in for Claude Code. I look around first, then I ask before I change anything.\n\n",
  },
  { tool: "Glob", input: { pattern: "*" } },
  { tool: "Write", input: { file_path: "stand-in.md", content: `# What I was asked\n\n${prompt.trim()}\n` } },
  { tool: "Bash", input: { command: "ls -la", description: "See what lies in the folder" } },
  { act: "say", rest: "That is all I can do." },
];

/** Without a line that it knows: nothing, or a little of everything that the screens can show. */
export function readSteps(prompt, { showAround = false } = {}) {
  const steps = [];
  // Trimmed, so indented lines and Windows line ends count as well.
  for (const line of prompt.split("\n").map((each) => each.trim())) {
    const act = ACT.exec(line);
    if (act) steps.push({ act: act[1], rest: act[2] });
    // The first form that fits wins, and its groups become the arguments of `toCall` in order:
    // "edit a.txt: x => y" gives Edit with a.txt, x and y.
    for (const [form, toCall] of TOOLS) {
      const found = form.exec(line);
      if (!found) continue;
      const [tool, input] = toCall(...found.slice(1));
      steps.push({ tool, input });
      break;
    }
  }
  // Lines that fit nothing are skipped; the tour comes only if no line fitted and the caller wants
  // it.
  return steps.length === 0 && showAround ? aroundTheFolder(prompt) : steps;
}
