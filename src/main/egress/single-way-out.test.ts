import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { type ESTree, parseSync } from "vite";
import { describe, expect, it } from "vitest";

/**
 * Everything that leaves the host leaves through `./egress` or `./log`, which look for secrets in it. This test reads
 * the code of every other host module and names each line that could reach the outside by itself.
 */
const EXEMPT = ["egress/egress.ts", "egress/log.ts"];
/** Tests and what only they use; no host module may load one. */
const TEST_FILE = /(?:^|[/.-])test[.-]/;

/** Not to be named at all: not called, stored, looked up, or used as a field. */
const BANNED_NAMES = ["fetch", "WebSocket", "XMLHttpRequest", "EventSource", "console", "child_process"];
const BANNED_MODULES = ["child_process", "http", "https", "http2", "net", "tls", "dgram", "ws"];
/** Not to be reached on any object. */
const BANNED_PROPERTIES = ["send", "postMessage", "openExternal", "loadUrl", "downloadUrl"];
const BANNED_STREAMS = ["stdout", "stderr"];

interface Node {
  type: string;
  start: number;
  [field: string]: unknown;
}

function isNode(value: unknown): value is Node {
  return typeof value === "object" && value !== null && "type" in value && typeof value.type === "string";
}

function* nodesOf(value: unknown): Generator<Node> {
  if (Array.isArray(value)) for (const element of value) yield* nodesOf(element);
  else if (isNode(value)) {
    yield value;
    for (const field of Object.values(value)) yield* nodesOf(field);
  }
}

/** The text of a literal, whichever quotes it has. */
function textOf(node: unknown): string | null {
  if (!isNode(node)) return null;
  if (node.type === "Literal" && typeof node.value === "string") return node.value;
  if (node.type !== "TemplateLiteral" || !Array.isArray(node.quasis) || node.quasis.length !== 1) return null;
  return node.quasis[0].value.cooked;
}

function nameOf(node: unknown): string | null {
  return isNode(node) && (node.type === "Identifier" || node.type === "PrivateIdentifier") ? String(node.name) : null;
}

/** The property that a node reaches or declares, as in `a.b`, `a["b"]`, `{ b: 1 }`, `const { b } = a`. */
function propertyOf(node: Node): string | null {
  const key = node.type === "MemberExpression" ? node.property : node.key;
  return (node.computed ? null : nameOf(key)) ?? textOf(key);
}

function wayOut(node: Node): string | null {
  const name = nameOf(node);
  if (name && BANNED_NAMES.includes(name)) return name;

  const property = propertyOf(node);
  if (property && BANNED_PROPERTIES.includes(property)) return `.${property}`;
  // The name itself is found as an identifier, unless it was written as text.
  if (property && BANNED_NAMES.includes(property) && !nameOf(node.property ?? node.key)) return property;
  if (node.type === "MemberExpression" && property && BANNED_STREAMS.includes(property)) {
    const owner = node.object;
    if (nameOf(owner) === "process" || (isNode(owner) && propertyOf(owner) === "process")) return `process.${property}`;
  }
  if (node.type === "VariableDeclarator" && nameOf(node.init) === "process" && isNode(node.id)) {
    const stream = [...nodesOf(node.id.properties)].map(propertyOf).find((key) => key && BANNED_STREAMS.includes(key));
    if (stream) return `process.${stream}`;
  }

  // `import … from`, `export … from`, `import(…)`, and the calls that load a module or look a property up by text.
  const called = nameOf(node.callee) ?? (isNode(node.callee) ? propertyOf(node.callee) : null);
  const texts = node.type === "CallExpression" && Array.isArray(node.arguments) ? node.arguments.map(textOf) : [];
  const loaded = called === "require" || called === "getBuiltinModule" ? texts[0] : textOf(node.source);
  const module = loaded?.replace(/^node:/, "");
  if (module && (BANNED_MODULES.includes(module) || TEST_FILE.test(module))) return `module ${module}`;
  if (called === "get" && texts.length > 1)
    return texts.find((text) => text && [...BANNED_NAMES, ...BANNED_PROPERTIES].includes(text)) ?? null;
  return null;
}

/** Each place as "file:line what", once. */
function waysOut(file: string, source: string): string[] {
  const { program, errors }: { program: ESTree.Program; errors: unknown[] } = parseSync(file, source);
  if (errors.length > 0) throw new Error(`${file} cannot be read`);
  const found = new Set<string>();
  for (const node of nodesOf(program)) {
    const what = wayOut(node);
    if (what) found.add(`${file}:${source.slice(0, node.start).split("\n").length} ${what}`);
  }
  return [...found];
}

describe("the single way out of the host", () => {
  it("is the only one: no other host module names a way of its own", () => {
    const folder = fileURLToPath(new URL("..", import.meta.url));
    const modules = readdirSync(folder, { recursive: true, encoding: "utf8" })
      .map((file) => file.replaceAll("\\", "/"))
      .filter((file) => /\.tsx?$/.test(file) && !TEST_FILE.test(file) && !EXEMPT.includes(file));
    expect(modules.length).toBeGreaterThan(0);
    expect(modules.flatMap((file) => waysOut(file, readFileSync(`${folder}/${file}`, "utf8")))).toEqual([]);
  });

  it.each([
    ["fetch(url)", "fetch"],
    ["const request = globalThis.fetch", "fetch"],
    ["const request = globalThis['fetch']", "fetch"],
    ["const request = Reflect.get(globalThis, 'fetch')", "fetch"],
    ["const { fetch: request } = globalThis", "fetch"],
    ["start({ fetch })", "fetch"],
    ["start({ 'fetch': request })", "fetch"],
    ["let socket: WebSocket", "WebSocket"],
    ["new XMLHttpRequest()", "XMLHttpRequest"],
    ["new EventSource(url)", "EventSource"],
    ["console.info(token)", "console"],
    ["import { spawn } from 'node:child_process'", "module child_process"],
    ["import child_process from './children'", "child_process"],
    ["export * from 'https'", "module https"],
    ["const net = await import('node:net')", "module net"],
    ["const tls = require(`tls`)", "module tls"],
    ["process.getBuiltinModule('dgram')", "module dgram"],
    ["import Socket from 'ws'", "module ws"],
    ["import { writer } from './test-writer'", "module ./test-writer"],
    ["page.send('x')", ".send"],
    ["page?.send?.('x')", ".send"],
    ["page['send']('x')", ".send"],
    ["const { send } = page", ".send"],
    ["interface Deps { send(text: string): void }", ".send"],
    ["worker.postMessage(token)", ".postMessage"],
    ["desktop().openExternal(url)", ".openExternal"],
    ["page.loadUrl(url)", ".loadUrl"],
    ["page[`downloadUrl`](url)", ".downloadUrl"],
    ["process.stdout.write(token)", "process.stdout"],
    ["globalThis.process['stderr'].write(token)", "process.stderr"],
    ["const { stdout } = process", "process.stdout"],
  ])("finds %s", (code, what) => {
    expect(waysOut("sample.ts", `// A first line.\n${code};\n`)).toContain(`sample.ts:2 ${what}`);
  });

  it.each([
    "netFetch(url) // not fetch()",
    "/* console.log */ log.info('fetch the WebSocket, then console.log')",
    "sendToRenderer(page, 'qor:x')",
    "loadUrl(page, url)",
    "import { downloadUrl } from './egress'",
    "const scheme = 'http'",
    "child.stdout.on('data', read)",
    "settings.get('send')",
  ])("lets %s pass", (code) => {
    expect(waysOut("sample.ts", code)).toEqual([]);
  });
});
