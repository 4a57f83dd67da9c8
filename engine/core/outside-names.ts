import { BADNAME, type LookupAddress, NODATA, NOTFOUND } from "node:dns";
import { lookup, Resolver } from "node:dns/promises";
import { readFileSync } from "node:fs";
import { join } from "node:path";

const hostsFile =
  process.platform === "win32"
    ? join(process.env.SystemRoot ?? "C:\\Windows", "System32", "drivers", "etc", "hosts")
    : "/etc/hosts";

/** Some name servers never answer for one of the two kinds of addresses. */
const otherKindMs = 1000;

function textOf(path: string): string {
  try {
    return readFileSync(path, "latin1");
  } catch {
    return "";
  }
}

/** In one go: some keep a long list there of what they never want to reach. */
const isInHostsFile = (name: string) =>
  new RegExp(`^[^#\n]*\\s${name.replace(/\W/g, "\\$&")}(?![^\\s#])`, "im").test(textOf(hostsFile));

/** What this computer adds to a name that says nothing by itself. */
const searchedDomains = () =>
  textOf("/etc/resolv.conf")
    .match(/^(search|domain)\s.*/gm)
    ?.at(-1)
    ?.trim()
    .split(/\s+/)
    .slice(1) ?? [];

/** As `lookup` fails. */
const failure = (code: string, name: string) => Object.assign(new Error(`${code} ${name}`), { code });

/** Empty where no such host is known. */
async function ask(name: string): Promise<LookupAddress[]> {
  // A new one knows the name servers of the network that the computer is in by now.
  const resolver = new Resolver({ timeout: 2000, tries: 2 });
  const kinds = [
    resolver.resolve4(name).then((found) => found.map((address) => ({ address, family: 4 }))),
    resolver.resolve6(name).then((found) => found.map((address) => ({ address, family: 6 }))),
  ];
  await Promise.any(kinds).catch(() => {});
  const timer = setTimeout(() => resolver.cancel(), otherKindMs);
  const answers = await Promise.allSettled(kinds);
  clearTimeout(timer);
  const found = answers.flatMap((answer) => (answer.status === "fulfilled" ? answer.value : []));
  const isUnknown = answers.every(
    (answer) => answer.status === "rejected" && [BADNAME, NODATA, NOTFOUND].includes(answer.reason.code),
  );
  if (!found.length && !isUnknown) throw failure("EAI_AGAIN", name);
  return found;
}

/**
 * Where a host is that somebody typed in. Node's `lookup` holds one of the few threads of this process for as long as a name
 * server is silent, and everybody's requests behind it; it is only asked for what the computer knows by itself.
 */
export async function findOutside(name: string): Promise<LookupAddress[]> {
  if (isInHostsFile(name)) return lookup(name, { all: true });
  for (const domain of ["", ...searchedDomains()]) {
    const found = await ask(domain ? `${name}.${domain}` : name);
    if (found.length) return found;
  }
  throw failure(NOTFOUND, name);
}
