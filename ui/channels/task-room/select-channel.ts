/**
 * Announces the chosen channel as an event on the window.
 */
export function selectChannel(slug: string): void {
  window.dispatchEvent(new CustomEvent("qor:select-channel", { detail: { slug } }));
}
