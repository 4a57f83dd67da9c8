import { setTimeout } from "node:timers/promises";
import type { ElementHandle, Page, SerializedAXNode } from "puppeteer-core";
import { expect, vi } from "vitest";

type Role = "menuitem" | "button";

/**
 * What the shell draws over a page is hidden from the page's scripts, but not from those who have the screen read to them.
 * Gives everything of a role by its name.
 */
async function drawn(page: Page, role: Role): Promise<Map<string, SerializedAXNode>> {
  const found = new Map<string, SerializedAXNode>();
  const visit = (node: SerializedAXNode) => {
    // The keys stand behind the name of a menu's entry.
    if (node.role === role) found.set(node.name?.replace(/ (Ctrl|⌘|F11).*/, "") ?? "", node);
    node.children?.forEach(visit);
  };
  const screen = await page.accessibility.snapshot();
  if (screen) visit(screen);
  return found;
}

/** Waits for an entry of an open menu, or a button of a box, and presses it. */
export async function pressDrawn(page: Page, role: Role, name: string): Promise<void> {
  const element = await vi.waitFor(async (): Promise<ElementHandle<Element>> => {
    const found = await (await drawn(page, role)).get(name)?.elementHandle();
    if (!found) throw new Error(`there is no ${role} "${name}"`);
    return found;
  });
  if (role === "menuitem") return element.click();
  // A question takes no answer in its first moment, so a person presses again until it is gone.
  const isThere = () => element.evaluate((node) => node.isConnected).catch(() => false);
  do {
    await element.click();
    await setTimeout(300);
  } while (await isThere());
}

/** Waits until the shell draws something else in its place. */
export const losesDrawn = (page: Page, role: Role, name: string): Promise<void> =>
  vi.waitFor(async () => expect((await drawn(page, role)).has(name)).toBe(false));

export const seesMenu = (page: Page, ...entries: string[]): Promise<void> =>
  vi.waitFor(async () => expect([...(await drawn(page, "menuitem")).keys()]).toEqual(entries));
