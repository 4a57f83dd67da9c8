/** The `ref` of what appears where its reader may not be looking, such as a form below the last line that fitted. */
export function comeIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView?.({ block: "nearest" });
}
