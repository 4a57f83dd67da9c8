// For those who were signed in when the window last closed: fetches the main screen while the page's own code is still on
// its way, and draws its empty frame.
(() => {
  const root = document.documentElement;
  const files = document.querySelector("meta[name=main-screen]")?.content;
  try {
    if (location.hash.includes("popover") || !localStorage.getItem("qor:auth-verified-at")) return;
  } catch {
    return;
  }
  for (const file of files?.split(" ") ?? []) {
    const link = document.createElement("link");
    const kind = { css: "style", woff2: "font" }[file.split(".").pop()];
    link.rel = kind ? "preload" : "modulepreload";
    if (kind) link.as = kind;
    // Pages that are files ask for their fonts without it, and what was fetched otherwise would not be used.
    if (kind !== "font") link.crossOrigin = "";
    link.href = file;
    document.head.append(link);
  }

  if (root.dataset.uiMode !== "new" || !/^(#\/?(chat)?)?$/.test(location.hash)) return;
  root.dataset.starts = "";
  const make = (className) => Object.assign(document.createElement("div"), { className });
  const frame = make("tq shell");
  frame.dataset.theme = root.classList.contains("dark") ? "dark" : "light";
  frame.append(make("rail"), make("topbar"), make("sidebar"));
  const whenThere = new MutationObserver(() => {
    const place = document.getElementById("root");
    if (!place) return;
    whenThere.disconnect();
    place.append(frame);
  });
  whenThere.observe(root, { childList: true, subtree: true });
})();
