/** The talk with the client that each screen begins with, and the looks that they share. */
const page = (style: string, body: string, script: string) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<style>
:root { font: 15px/22px Lato, system-ui, sans-serif; --line: #d8dce3; --soft: #5b6472; }
:root.dark { color: #e6e9ef; --line: #2b3442; --soft: #9aa4b3; }
body { margin: 0; }
h1, h2, p, ul { margin: 0; padding: 0; font-size: inherit; list-style: none; }
${style}
</style>
</head>
<body>
${body}
<script>
const say = (message) => parent.postMessage({ jsonrpc: "2.0", ...message }, "*");
const tellHeight = () =>
  say({ method: "ui/notifications/size-changed", params: { height: document.body.scrollHeight + 2 } });
// A change of its width comes in many steps.
let telling;
new ResizeObserver(() => {
  clearTimeout(telling);
  telling = setTimeout(tellHeight, 250);
}).observe(document.body);
let show = () => {};
let answer = () => {};
const paint = (theme) => document.documentElement.classList.toggle("dark", theme === "dark");
addEventListener("message", ({ data }) => {
  if (data.id === 1 && data.result) {
    paint(data.result.hostContext.theme);
    say({ method: "ui/notifications/initialized" });
    answer(data.result.hostContext.surface);
    tellHeight();
  }
  if (data.method === "ui/notifications/host-context-changed") {
    const { theme, surface } = data.params;
    if (theme) paint(theme);
    if (surface) answer(surface);
    tellHeight();
  }
  if (data.method === "ui/notifications/tool-result") {
    show(data.params.structuredContent);
    tellHeight();
  }
});
${script}
say({ id: 1, method: "ui/initialize", params: { protocolVersion: "2026-01-26", appCapabilities: {} } });
</script>
</body>
</html>
`;

/** What a search has found; on its own page, how to search. */
export const knowledgeScreen = page(
  `li { padding: 8px 0; border-top: 1px solid var(--line); }
li:first-child { border: 0; }
h2 { font-weight: 700; }
.soft { color: var(--soft); font-size: 13px; line-height: 18px; }`,
  `<div id="list"><p>Ask the librarian for anything that the team has written down.</p>
<p class="soft">“How do I read a station by hand?” · “What do we do when a grower calls at night?”</p></div>`,
  `show = ({ items }) => {
  const list = document.createElement("ul");
  for (const item of items) {
    const row = list.appendChild(document.createElement("li"));
    row.appendChild(document.createElement("h2")).textContent = item.title;
    if (item.summary) row.appendChild(document.createElement("p")).textContent = item.summary;
    const facts = row.appendChild(document.createElement("p"));
    facts.className = "soft";
    facts.textContent = (item.tags || []).join(" · ");
  }
  document.getElementById("list").replaceChildren(list);
};`,
);

/** Counts frost nights; it needs nothing from outside. */
export const frostDiaryScreen = page(
  `table { width: 100%; max-width: 520px; border-collapse: collapse; }
td, th { padding: 6px 0; border-bottom: 1px solid var(--line); text-align: start; }
td:last-child, th:last-child { text-align: end; }
th { color: var(--soft); font-size: 13px; }`,
  `<table><thead><tr><th>Month</th><th>Frost nights</th></tr></thead><tbody>
<tr><td>January</td><td>17</td></tr><tr><td>February</td><td>12</td></tr><tr><td>March</td><td>9</td></tr><tr><td>April</td><td>4</td></tr>
</tbody></table>`,
  "",
);

/** The barrels; in a search, those that it asks for. */
export const barrelBookScreen = page(
  `li { display: flex; gap: 16px; padding: 6px 0; border-bottom: 1px solid var(--line); }
li span:last-child { margin-left: auto; color: var(--soft); }`,
  `<ul id="list"></ul>`,
  `const barrels = [
  ["Barrel 3", "Riesling, south slope", "14 months"],
  ["Barrel 7", "Pinot noir, old vines", "9 months"],
  ["Barrel 8", "Pinot noir, upper row", "9 months"],
  ["Barrel 12", "Silvaner, after the frost", "4 months"],
];
answer = (surface) => {
  const words = surface && surface.target === "command" ? surface.query.toLowerCase().split(/\\s+/) : [];
  const found = barrels.filter((barrel) => words.every((word) => barrel.join(" ").toLowerCase().includes(word)));
  const rows = found.length ? found : [["No barrel holds this."]];
  document.getElementById("list").replaceChildren(...rows.map((barrel) => {
    const row = document.createElement("li");
    for (const text of barrel) row.appendChild(document.createElement("span")).textContent = text;
    return row;
  }));
};`,
);
