import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { messageOf } from "../../shared/message-of";
import { OPEN_URL_ARGUMENT } from "../shell-app";
import { PRODUCT_NAME } from "../shell-settings";
import { childEnvironment } from "./child-environment";

function run(program: string, args: string[]): boolean {
  const options = { env: childEnvironment(), stdio: "ignore", windowsHide: true, timeout: 10_000 } as const;
  return spawnSync(program, args, options).status === 0;
}

/**
 * As desktop entries want an argument: quoted where it has to be, with some signs escaped twice. On desktops that it doesn't
 * know `xdg-open` takes quotation marks for a part of the program's name.
 */
function quoteForEntry(text: string): string {
  const plain = text.replaceAll("%", "%%");
  if (/^[\w@%+=:,./-]+$/.test(text)) return plain;
  return `"${plain.replace(/[\\"`$]/g, "\\$&").replaceAll("\\", "\\\\")}"`;
}

function onLinux(scheme: string, program: string[], icon: string): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications");
  const name = "tamberlyn.desktop";
  const path = join(folder, name);
  const entry = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${PRODUCT_NAME}`,
    `Exec=${program.map(quoteForEntry).join(" ")} %u`,
    `Icon=${icon}`,
    `StartupWMClass=${PRODUCT_NAME}`,
    "Terminal=false",
    "NoDisplay=true",
    `MimeType=x-scheme-handler/${scheme};`,
    "",
  ].join("\n");
  // Registered before; should its user have chosen another program since, that choice stands.
  if (existsSync(path) && readFileSync(path, "utf8") === entry) return true;
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, entry);
  return run("xdg-mime", ["default", name, `x-scheme-handler/${scheme}`]);
}

function onWindows(scheme: string, program: string[]): boolean {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  const command = `${program.map((part) => `"${part}"`).join(" ")} "%1"`;
  const set = (path: string, ...value: string[]) => run("reg.exe", ["add", path, ...value, "/f"]);
  return (
    set(key, "/ve", "/d", `URL:${PRODUCT_NAME}`) &&
    set(key, "/v", "URL Protocol", "/d", "") &&
    set(`${key}\\shell\\open\\command`, "/ve", "/d", command)
  );
}

/** Links come as events there, which only an application bundle gets: a small script of one hands them on. */
function onMac(scheme: string, program: string[]): boolean {
  const bundle = join(homedir(), "Applications", `${PRODUCT_NAME} Links.app`);
  const text = (part: string) => `"${part.replace(/["\\]/g, "\\$&")}"`;
  const command = program.map((part) => `quoted form of ${text(part)}`).join(' & " " & ');
  const script = `on open location link
    do shell script ${command} & " " & quoted form of ("${OPEN_URL_ARGUMENT}" & link) & " >/dev/null 2>&1 &"
  end open location`;
  const list = join(bundle, "Contents", "Info.plist");
  const types = `[{"CFBundleURLName":"${PRODUCT_NAME}","CFBundleURLSchemes":["${scheme}"]}]`;
  const register =
    "/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister";
  mkdirSync(join(homedir(), "Applications"), { recursive: true });
  return (
    run("osacompile", ["-o", bundle, "-e", script]) &&
    run("plutil", ["-replace", "CFBundleURLTypes", "-json", types, list]) &&
    run(register, ["-f", bundle])
  );
}

/** Has the system start `program` with each link of the scheme. Where it can't, the client goes on without. */
export function registerScheme(
  scheme: string,
  program: string[],
  icon: string,
  notice: (sentence: string) => void,
): boolean {
  const register = { win32: onWindows, darwin: onMac }[String(process.platform)] ?? onLinux;
  let reason = "";
  try {
    if (register(scheme, program, icon)) return true;
  } catch (error) {
    reason = `: ${messageOf(error)}`;
  }
  notice(`This desktop does not open ${scheme}:// links with ${PRODUCT_NAME}${reason}`);
  return false;
}
