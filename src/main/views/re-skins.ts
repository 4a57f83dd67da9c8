/** Each tool in the client's own dark colours. What the client's panel offers itself is hidden in the tool. */

const important = (rules: { [selector: string]: { [property: string]: string } }): string =>
  Object.entries(rules)
    .map(([selector, properties]) => {
      const lines = Object.entries(properties).map(([name, value]) => `${name}:${value} !important;`);
      return `${selector}{${lines.join("")}}`;
    })
    .join("\n");

const HIDDEN = { display: "none" };

const SKARVEL_COLORS = {
  "color-scheme": "dark",
  "--bg": "#252525",
  "--panel": "#252525",
  "--background": "#252525",
  "--chrome": "#1c1c1c",
  "--bg-elevated": "#303034",
  "--bg-hover": "#303034",
  "--popover": "#303034",
  "--card": "#2b2b2f",
  "--bg-muted": "#2b2b2f",
  "--text": "#a1a1ac",
  "--text-strong": "#fafafa",
  "--foreground": "#fafafa",
  "--card-foreground": "#fafafa",
  "--popover-foreground": "#fafafa",
  "--muted": "#838387",
  "--border": "#46464d",
  "--border-strong": "#3e3e44",
  "--border-hover": "#52525b",
  "--accent": "#4f39f6",
  "--accent-hover": "#6a57f8",
  "--accent-subtle": "#4f39f61f",
  "--accent-glow": "#4f39f640",
  "--focus": "#4f39f640",
  "--primary": "#4f39f6",
  "--primary-foreground": "#ffffff",
  "--ring": "#4f39f6",
  "--shell-nav-width": "0px",
  "--shell-topbar-height": "0px",
};

export const SKARVEL_CSS = important({
  ':root, :root[data-theme-mode="light"]': SKARVEL_COLORS,
  ".shell-nav, .topbar, .chat-workspace-rail": HIDDEN,
  ".chat-workbench": { "grid-template-columns": "minmax(0, 1fr) 0" },
  "html, body": { background: "#252525" },
});

export const N8N_CSS = important({
  ":root, body": {
    "color-scheme": "dark",
    "--color-primary": "#4f39f6",
    "--color-primary-shade-1": "#4331cf",
    "--color-primary-tint-1": "#6a57f8",
    "--color-primary-tint-2": "#8f81fa",
    "--color-primary-tint-3": "#1c1830",
    "--color-background-base": "#252525",
    "--color-background-dark": "#1c1c1c",
    "--color-background-xlight": "#303034",
    "--color-foreground-base": "#46464d",
    "--color-foreground-light": "#3e3e44",
    "--color-text-base": "#a1a1ac",
    "--color-text-dark": "#fafafa",
  },
  "#banners, #sidebar, #side-menu": HIDDEN,
  "html, body, #app, #content": { background: "#252525" },
});

export const LOOMCART_CSS = important({
  ":root": {
    "color-scheme": "dark",
    "--color-neutral-700": "#303034",
    "--color-neutral-600": "#46464d",
    "--color-neutral-500": "#52525b",
  },
  "html, body, #__next": { background: "#252525" },
  ".bg-white, .bg-gray-50, .bg-slate-50": { background: "#2b2b2f" },
  ".bg-gray-100, .bg-slate-100": { background: "#252525" },
  ".bg-gray-200, .bg-slate-200": { background: "#303034" },
  ".text-black, .text-gray-900, .text-gray-800, .text-slate-900, .text-slate-800": { color: "#fafafa" },
  ".text-gray-700, .text-gray-600, .text-slate-700, .text-slate-600": { color: "#d4d4d8" },
  ".text-gray-500, .text-gray-400, .text-slate-500, .text-slate-400": { color: "#a1a1ac" },
  ".border-gray-100, .border-gray-200, .border-gray-300, .border-slate-200": { "border-color": "#46464d" },
  "tr:hover, .hover\\:bg-gray-50:hover, .hover\\:bg-gray-100:hover": { background: "#303034" },
  "input, textarea, select": { background: "#303034", color: "#fafafa", "border-color": "#46464d" },
  "input::placeholder, textarea::placeholder": { color: "#6b6b73" },
  "aside.bg-slate-900, main > header": HIDDEN,
  // Above the dashboard's own assistant button.
  '[title="Góp ý & Feedback"]': { left: "auto", right: "1.75rem", bottom: "5.5rem" },
});

export const WIKI_CSS = important({
  ":root": { "color-scheme": "dark" },
  "html, body": { background: "#1b1c1e" },
  '#sidebar a[href="/home"], #sidebar a[href="/search"], #sidebar a[href="/drafts"]': HIDDEN,
  '#sidebar button:has(img[alt="Logo"]), #sidebar > :has([aria-label="Notifications"])': HIDDEN,
});
