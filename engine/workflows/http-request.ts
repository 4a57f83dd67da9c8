import { setTimeout as sleep } from "node:timers/promises";
import { callOutside, type OutsideAnswer, type OutsideRequest } from "../core/outside-request";
import { fillTemplate, inJson } from "../tools/fill-template";
import { type NodeData, textIn } from "./flow";
import { fillAll, type Outcome, type StepContext } from "./step-kind";

const isReadingMethod = (method: string) => method === "GET" || method === "HEAD";
const methodOf = (data: NodeData) => textIn(data, "method").trim().toUpperCase() || "GET";

/** What stands inside of an address cannot lead elsewhere; a whole address can come from a variable. */
function addressOf({ node, values }: StepContext): string {
  const [, whole = "", rest = ""] = /^(\{\{[^}]*\}\})?(.*)$/s.exec(textIn(node.data, "url").trim()) ?? [];
  return fillTemplate(whole, values) + fillTemplate(rest, values, (value) => encodeURIComponent(String(value ?? "")));
}

function isJson(text: string): boolean {
  try {
    return typeof JSON.parse(text) === "object";
  } catch {
    return false;
  }
}

/** The body of a request with its type: a value cannot break out of the JSON in which it stands. */
function contentOf({ node, values }: StepContext): { body?: string; type?: string } {
  const template = textIn(node.data, "body_template");
  if (!template.trim() || isReadingMethod(methodOf(node.data))) return {};
  const body = /^\s*[{[](?!\{)/.test(template)
    ? fillTemplate(template, values, inJson)
    : fillTemplate(template, values);
  return { body, type: isJson(body) ? "application/json" : "text/plain; charset=utf-8" };
}

const mostRedirects = 5;

/** Follows redirects, each under the same rules. Credentials stay with the origin for which they were meant. */
async function follow(address: string, call: OutsideRequest): Promise<OutsideAnswer> {
  let url = address;
  let { headers } = call;
  for (let count = 0; ; count++) {
    const answer = await callOutside(url, { ...call, headers });
    const { status, location } = answer;
    if (!location || status < 300 || status >= 400 || !isReadingMethod(call.method)) return answer;
    if (count === mostRedirects) throw new Error("The address leads from one redirect to the next.");
    const next = new URL(location, url);
    if (next.origin !== new URL(url).origin) headers = {};
    url = next.href;
  }
}

/** Whether no answer has begun: it may go better the next time. */
function wasCutOff(error: unknown): boolean {
  const { code, cause } = Object(error);
  return ["ENOTFOUND", "EAI_AGAIN", "ECONNREFUSED", "ECONNRESET"].includes(code ?? Object(cause).code);
}

/** Calls an address outside. What comes back is the output, whatever its status says. */
export async function request(context: StepContext): Promise<Outcome> {
  const { engine, live, node, values } = context;
  const method = methodOf(node.data);
  const url = addressOf(context);
  const { body, type } = contentOf(context);
  const given = Object.entries(Object(fillAll(node.data.headers, values))).map(([name, value]) => [name, `${value}`]);
  const isTyped = given.some(([name = ""]) => name.toLowerCase() === "content-type");
  const headers = { ...(type && !isTyped && { "Content-Type": type }), ...Object.fromEntries(given) };
  for (let attempt = 1; ; attempt++)
    try {
      const { status, text } = await follow(url, { method, headers, body, letThrough: engine.letThrough });
      return { output: text, values: { [`http_status_${node.id}`]: `${status}` } };
    } catch (error) {
      if (!isReadingMethod(method) || attempt === 3 || !wasCutOff(error)) throw error;
      await sleep((attempt * 1000) / engine.speed, undefined, { signal: live.signal });
    }
}

/** Whether asking once more changes nothing. */
export const isReadingRequest = (data: NodeData): boolean => isReadingMethod(methodOf(data));
