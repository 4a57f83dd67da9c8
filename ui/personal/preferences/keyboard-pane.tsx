/** What the program's main screen listens to. "Mod" is the key that this system uses for commands. */
export const KEYBOARD_SHORTCUTS = [
  { keys: "Mod+K", what: "Search Tamberlyn" },
  { keys: "Mod+,", what: "Open Preferences" },
  { keys: "Alt+Left / Alt+Right", what: "Go back / forward" },
  { keys: "Enter", what: "Send a message" },
  { keys: "Shift+Enter", what: "New line in the composer" },
  { keys: "Esc", what: "Close the top menu, dialog or side pane" },
] as const;

export function KeyboardPane() {
  const mod = /mac/i.test(navigator.platform) ? "Cmd" : "Ctrl";
  return (
    <ul aria-label="Keyboard shortcuts">
      {KEYBOARD_SHORTCUTS.map(({ keys, what }) => (
        <li key={keys} className="pref shortcut">
          <span className="pref-text">{what}</span>
          <kbd>{keys.replace("Mod", mod)}</kbd>
        </li>
      ))}
    </ul>
  );
}
