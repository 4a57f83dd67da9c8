/** Replies go to a channel, where nobody needs to know how this computer's folders are called. */
const WORKSPACE_PLACEHOLDER = "<workspace>";

/** All in a row, from the first one on. Names share no character with them, so that a long text is read once. */
const SEPARATORS = "(?<![/\\\\])[/\\\\]+";
const ANY_PATH = new RegExp(`(?:[A-Za-z]:|~)?(?:${SEPARATORS}[^\\s/\\\\"'\`<>|]+)+`, "g");
const OWN_FOLDERS = [
  /^.*[/\\]qor-host-[A-Za-z0-9]{6}/,
  /^.*[/\\]\.qor-desktop[/\\]+host[/\\]+[A-Za-z0-9_-]+(?:[/\\]+workspace)?/,
];

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/** Also finds the folder written with the other separator, with doubled ones, or in other letters. */
export function redactWorkspacePath(text: string, folder: string): string {
  const names = folder.split(/[/\\]+/).filter(Boolean);
  const start = /^[/\\]/.test(folder) ? SEPARATORS : "";
  const redacted =
    names.length > 0
      ? text.replace(new RegExp(start + names.map(escaped).join(SEPARATORS), "gi"), WORKSPACE_PLACEHOLDER)
      : text;
  return OWN_FOLDERS.reduce(
    (left, own) => left.replace(ANY_PATH, (path) => path.replace(own, WORKSPACE_PLACEHOLDER)),
    redacted,
  );
}
