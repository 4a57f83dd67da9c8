/** The pages' own tokens, with the standard values for a page that has none. */
export const PANEL_CSS = `
/* A page could read what can be selected, and make it invisible. */
* { box-sizing: border-box; margin: 0; font: inherit; color: inherit; user-select: none; }
dialog {
  font: 400 var(--fs-ui, 13px) / var(--lh-ui, 18px) var(--font, "Lato", "Segoe UI", system-ui, sans-serif);
  color: var(--text, light-dark(#161b23, #e4e6ea));
  border: 1px solid var(--line-strong, light-dark(#c7cbd2, #383d47));
  border-radius: var(--radius, 10px);
  background: var(--bg, light-dark(#fff, #0c0f14));
  box-shadow: var(--shadow-2, 0 2px 6px #0006, 0 16px 40px #0009);
  width: min(440px, 100vw - 32px);
  max-height: calc(100vh - 32px);
  margin: auto;
  padding: 16px;
  overflow: auto;
  outline: none;
}
dialog[open] { display: flex; flex-direction: column; }
dialog::backdrop { background: var(--scrim, light-dark(#161b2352, #03071299)); }
dialog.alone { width: 100vw; height: 100vh; max-width: none; max-height: none; border: 0; border-radius: 0; }
dialog.alone::backdrop { background: none; }

button { background: none; border: 0; text-align: start; }
:focus-visible { outline: 2px solid var(--accent, #3f6bf0); outline-offset: 1px; }
button:disabled { color: var(--text-3, light-dark(#5e6570, #8c919a)); }

.acts { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px; }
.btn {
  height: calc(var(--lh-ui, 18px) + 10px);
  padding: 0 12px;
  border: 1px solid var(--line-strong, light-dark(#c7cbd2, #383d47));
  border-radius: var(--radius-sm, 7px);
  font-weight: 700;
}
.btn:hover { background: var(--hover, light-dark(#eceff3, #1a1e26)); }
.btn.primary { background: var(--accent, #3f6bf0); border-color: transparent; color: var(--on-accent, #fff); }
.btn.primary:hover { background: color-mix(in srgb, var(--accent, #3f6bf0) 90%, var(--away, #0b0f17)); }
.btn:disabled { background: none; border-color: var(--line, light-dark(#e1e4e9, #22272e)); }

/* A long text scrolls by itself, from its beginning on; what it asks for stays in sight. */
.message { overflow: auto; display: grid; grid-template-columns: 28px minmax(0, 1fr); column-gap: 12px; }
.mark {
  display: grid; place-items: center; width: 28px; height: 28px; border-radius: 99px; font-weight: 700;
  background: var(--accent-soft, #3f6bf02e); color: var(--accent-text, light-dark(#3056cd, #81a6f3));
}
.warning .mark { background: var(--attention-soft, #d18f1f24); color: var(--attention, light-dark(#875814, #e8b45e)); }
.error .mark { background: var(--danger-soft, #ba2b2824); color: var(--danger, light-dark(#ba2b28, #f28881)); }
.caption { color: var(--text-3, light-dark(#5e6570, #8c919a)); font-size: var(--fs-meta, 12px); }
h2 { font-size: var(--fs-body, 15px); line-height: var(--lh-body, 22px); font-weight: 700; overflow-wrap: anywhere; }
.detail { margin-top: 4px; color: var(--text-2, light-dark(#474d58, #adb1b9)); white-space: pre-line; overflow-wrap: anywhere; }

dialog.menus { position: fixed; inset: 0; width: 100vw; height: 100vh; max-width: none; max-height: none; padding: 0; border: 0; background: none; box-shadow: none; overflow: hidden; }
dialog.menus::backdrop { background: none; }
menu {
  position: absolute; min-width: 220px; max-height: 100vh; padding: 4px 0; list-style: none;
  border: 1px solid var(--line-strong, light-dark(#c7cbd2, #383d47)); border-radius: var(--radius, 10px);
  background: var(--raised, light-dark(#fff, #1a1e26)); box-shadow: var(--shadow-2, 0 2px 6px #0006, 0 16px 40px #0009);
}
menu li { position: relative; }
menu button { display: flex; align-items: center; gap: 16px; width: 100%; height: calc(var(--lh-ui, 18px) + 10px); padding: 0 12px; white-space: nowrap; }
menu button:focus { background: var(--selected, light-dark(#e1e5eb, #252a33)); outline: none; }
menu .label { flex: 1; }
menu .hint { color: var(--text-3, light-dark(#5e6570, #8c919a)); font-size: var(--fs-meta, 12px); }
menu .hint:empty { display: none; }
menu hr { height: 1px; margin: 4px 0; border: 0; background: var(--line, light-dark(#e1e4e9, #22272e)); }
menu menu { display: none; left: 100%; top: -5px; }
menu li:focus-within > menu { display: block; }
menu[data-bar] { display: flex; width: 100vw; padding: 0 8px; border-width: 0 0 1px; background: var(--chrome, light-dark(#f6f7f9, #11151c)); border-radius: 0; box-shadow: none; }
/* As high as the bar at the top of the pages, which it covers. */
menu[data-bar] > li > button { height: 39px; }
menu[data-bar] > li > menu { left: 0; top: 100%; }

.files { display: grid; grid-template-rows: auto auto minmax(0, 1fr) auto auto; height: min(480px, 100vh - 66px); }
.path { display: flex; align-items: center; gap: 8px; margin: 8px 0; }
.path span { flex: 1; min-width: 0; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; direction: rtl; text-align: left; color: var(--text-2, light-dark(#474d58, #adb1b9)); }
.entries { overflow: auto; margin: 0 -16px; padding: 4px 0; border-block: 1px solid var(--line, light-dark(#e1e4e9, #22272e)); }
.entries button { display: block; width: 100%; height: 24px; padding: 0 16px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.entries button:hover { background: var(--hover, light-dark(#eceff3, #1a1e26)); }
.entries :focus-visible { outline-offset: -2px; }
.entries p { padding: 4px 16px; color: var(--text-3, light-dark(#5e6570, #8c919a)); }
label { display: grid; grid-template-columns: auto 1fr; align-items: center; gap: 8px; margin-top: 12px; color: var(--text-2, light-dark(#474d58, #adb1b9)); }
input {
  user-select: text;
  width: 100%; height: calc(var(--lh-ui, 18px) + 10px); padding: 0 8px; outline: none; border-radius: var(--radius-sm, 7px);
  border: 1px solid var(--line-strong, light-dark(#c7cbd2, #383d47));
  background: var(--field, light-dark(#f6f7f9, #151920)); color: var(--text, light-dark(#161b23, #e4e6ea));
}
input:focus { outline: none; border-color: var(--text, light-dark(#161b23, #e4e6ea)); }
`;
