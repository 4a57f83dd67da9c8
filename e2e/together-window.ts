import type { ElementHandle, KeyInput, Page } from "puppeteer-core";

const WAIT = { polling: 50 } as const;

/** What people write in: that of the channel, or that of the open thread. */
export const CHANNEL_BOX = ".channel-messages .composer textarea";
export const THREAD_BOX = '[aria-label="Thread"] .composer textarea';

/** Opens a channel from the sidebar and waits until it can be written in. */
export async function openChannel(page: Page, name: string): Promise<void> {
  await page.locator(`.sidebar .row ::-p-text(${name})`).click();
  await page.waitForFunction(
    (name: string, box: string) =>
      document.querySelector(".channel-view .head-title")?.textContent?.includes(name) &&
      document.querySelector(`${box}:enabled`),
    WAIT,
    name,
    CHANNEL_BOX,
  );
}

/** Types as a person does, without sending. */
export async function type(page: Page, text: string, box = CHANNEL_BOX): Promise<void> {
  await page.locator(`${box}:enabled`).click();
  await page.keyboard.type(text);
}

export async function write(page: Page, text: string, box = CHANNEL_BOX): Promise<void> {
  await type(page, text, box);
  await page.keyboard.press("Enter");
}

/** The first of the elements that holds the text. */
export async function findWith(page: Page, selector: string, text: string): Promise<ElementHandle<Element>> {
  const has = (element: Element, text: string) => element.textContent?.includes(text) === true;
  const isThere = (selector: string, text: string) =>
    [...document.querySelectorAll(selector)].some((element) => element.textContent?.includes(text));
  await page.waitForFunction(isThere, WAIT, selector, text);
  for (const element of await page.$$(selector)) if (await element.evaluate(has, text)) return element;
  return findWith(page, selector, text);
}

/** The row of a message, in the channel or within another part of the page. */
export const messageWith = (page: Page, text: string, within = ".channel-messages") =>
  findWith(page, `${within} .msg`, text);

/** Clicks something within an element once it stands still: the list scrolls when something is added. */
export async function clickIn(element: ElementHandle<Element>, selector: string): Promise<void> {
  const found = await element.waitForSelector(selector);
  await found?.asLocator().click();
}

/**
 * Presses a button that the row of a message offers while the pointer is on it. Where the list moved meanwhile, the
 * pointer stands on another row and is brought back, as a person would do.
 */
export async function pressOn(row: ElementHandle<Element>, label: string): Promise<void> {
  const selector = `[aria-label="${label}"]`;
  for (let tries = 0; tries < 10; tries++) {
    await row.asLocator().hover();
    const button = await row.waitForSelector(selector, { timeout: 2000 }).catch(() => null);
    const press = button?.asLocator().setTimeout(2000).click();
    const isPressed = press?.then(
      () => true,
      () => false,
    );
    if (await isPressed) return;
  }
  throw new Error(`The row never offered "${label}"`);
}

export async function choose(page: Page, item: string): Promise<void> {
  await page.locator(`[role^="menuitem"]::-p-text(${item})`).click();
}

/** How often a text stands in the channel. */
export const countOf = (page: Page, text: string, within = ".channel-messages"): Promise<number> =>
  page.$eval(within, (part, text) => (part instanceof HTMLElement ? part.innerText.split(text).length - 1 : 0), text);

export const loses = (page: Page, text: string): Promise<unknown> =>
  page.waitForFunction((text: string) => !document.body.innerText.includes(text), WAIT, text);

/** What stands in a text box. */
export const textIn = (page: Page, box = CHANNEL_BOX): Promise<string> =>
  page.$eval(box, (box) => (box instanceof HTMLTextAreaElement ? box.value : ""));

const focusedName = (page: Page) =>
  page.evaluate(() => {
    const focused = document.activeElement;
    return focused?.getAttribute("aria-label") ?? focused?.textContent?.trim() ?? "";
  });

type Keys = KeyInput | readonly KeyInput[];

/** Presses keys, some of them together, and tells what has the focus then. */
export async function press(page: Page, ...all: Keys[]): Promise<string> {
  for (const keys of all) {
    const together = [keys].flat();
    for (const key of together) await page.keyboard.down(key);
    for (const key of together.reverse()) await page.keyboard.up(key);
  }
  return focusedName(page);
}

/** Goes on with a key until something with that name has the focus. */
export async function pressUntil(page: Page, keys: Keys, name: string): Promise<void> {
  const passed: string[] = [];
  while (passed.length < 60) {
    const focused = await press(page, keys);
    if (focused.includes(name)) return;
    passed.push(focused);
  }
  throw new Error(`${keys} does not reach "${name}", only ${passed.join(" | ")}`);
}
