import { runProgram } from "./run-program";

const WRITERS: { [platform: string]: [program: string, ...args: string[]][] } = {
  win32: [["clip.exe"]],
  darwin: [["pbcopy"]],
  linux: [["wl-copy"], ["xclip", "-selection", "clipboard"], ["xsel", "--clipboard", "--input"]],
};

/** Writes to the clipboard without a page, by the first tool that the system has. */
export async function writeSystemClipboard(text: string): Promise<boolean> {
  for (const [program, ...args] of WRITERS[process.platform] ?? []) {
    // Windows' tool reads other encodings than UTF-16 as the machine's old code page.
    const input = process.platform === "win32" ? `\ufeff${text}` : text;
    if ((await runProgram(program, args, input)) !== null) return true;
  }
  return false;
}
