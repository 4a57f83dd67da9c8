import { runProgram } from "./run-program";

const QUESTIONS: { [platform: string]: { ask: [program: string, ...args: string[]]; dark: RegExp } } = {
  win32: {
    ask: [
      "reg.exe",
      "query",
      "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize",
      "/v",
      "AppsUseLightTheme",
    ],
    dark: /0x0\s*$/,
  },
  // Only a dark Mac has this entry at all.
  darwin: { ask: ["defaults", "read", "-g", "AppleInterfaceStyle"], dark: /dark/i },
  linux: { ask: ["gsettings", "get", "org.gnome.desktop.interface", "gtk-theme"], dark: /dark/i },
};

/** Whether the system's own colours are dark; light where it cannot say. */
export async function isSystemDark(): Promise<boolean> {
  const question = QUESTIONS[process.platform];
  if (!question) return false;
  const [program, ...args] = question.ask;
  return question.dark.test((await runProgram(program, args)) ?? "");
}
