// Draws the main screen's empty frame while its code is on its way, for those who were signed in when it last closed.
(() => {
  const root = document.documentElement;
  try {
    const isMainScreen = /^(#\/?(chat)?)?$/.test(location.hash);
    if (!isMainScreen || root.dataset.uiMode !== "new" || !localStorage.getItem("qor:auth-verified-at")) return;
  } catch {
    return;
  }
  root.dataset.starts = "";
  const frame = document.createElement("div");
  frame.className = "tq shell";
  frame.dataset.theme = root.classList.contains("dark") ? "dark" : "light";
  for (const part of ["rail", "topbar", "sidebar"])
    frame.append(Object.assign(document.createElement("div"), { className: part }));
  document.getElementById("root").append(frame);
})();
