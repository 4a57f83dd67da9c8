/** Shows the search over everything. */
export const openPalette = (): void => void window.dispatchEvent(new Event("qor:open-palette"));
