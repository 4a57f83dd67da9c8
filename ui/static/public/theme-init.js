// Runs before the page's own code, so that the first paint already has the user's theme.
(() => {
  const root = document.documentElement;
  try {
    const color = localStorage.getItem("theme-color") || "default";
    const mode = localStorage.getItem("theme-mode") || "dark";
    if (color !== "default") root.classList.add(`theme-${color}`);
    const isDark = mode === "system" ? matchMedia("(prefers-color-scheme: dark)").matches : mode !== "light";
    if (isDark) root.classList.add("dark");
    root.dataset.uiMode = localStorage.getItem("qor:ui-mode") === "classic" ? "classic" : "new";
  } catch {
    root.classList.add("dark");
  }
})();
