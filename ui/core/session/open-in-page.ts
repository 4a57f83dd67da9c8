/** Opens a route of this window. */
export function goTo(route: string): void {
  window.location.hash = route;
}
