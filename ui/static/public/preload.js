// Fetches the main screen while the page's own code is still on its way, for those who were signed in when it last closed.
(() => {
  const files = document.querySelector("meta[name=main-screen]")?.content;
  try {
    if (!files || location.hash.includes("popover") || !localStorage.getItem("qor:auth-verified-at")) return;
  } catch {
    return;
  }
  for (const file of files.split(" ")) {
    const link = document.createElement("link");
    const kind = { css: "style", woff2: "font" }[file.split(".").pop()];
    link.rel = kind ? "preload" : "modulepreload";
    if (kind) link.as = kind;
    link.crossOrigin = "";
    link.href = file;
    document.head.append(link);
  }
})();
