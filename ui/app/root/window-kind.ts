const WIDGETS = ["n8n-chat-widget", "loomcart-chat-widget", "skarvel-chat-widget"] as const;

export type WindowKind = "main" | "popover" | (typeof WIDGETS)[number];

/** The host tells each window by its fragment what it is. Nothing may follow the name. */
export function windowKindOf(fragment: string): WindowKind {
  const isNamed = (name: string) => fragment === `#${name}` || fragment === `#/${name}`;
  return isNamed("popover") ? "popover" : (WIDGETS.find(isNamed) ?? "main");
}

/** Read once: a window never turns into another kind. */
export const WINDOW_KIND = windowKindOf(window.location.hash);

export const IS_POPOVER_WINDOW = WINDOW_KIND === "popover";
export const IS_N8N_CHAT_WIDGET_WINDOW = WINDOW_KIND === "n8n-chat-widget";
export const IS_LOOMCART_CHAT_WIDGET_WINDOW = WINDOW_KIND === "loomcart-chat-widget";
export const IS_SKARVEL_CHAT_WIDGET_WINDOW = WINDOW_KIND === "skarvel-chat-widget";
