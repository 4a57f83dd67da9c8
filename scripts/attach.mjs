// The window of a running client whose browser has its debugging port open (QOR_DEBUG_PORT).
import puppeteer from "puppeteer-core";

const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
const isMain = (url) => /index\.html|127\.0\.0\.1|localhost/.test(url) && !url.includes("popover");

async function isOpen(port) {
  const pages = await fetch(`http://127.0.0.1:${port}/json/list`).then((answer) => answer.json());
  return pages.some(({ type, url }) => type === "page" && isMain(url));
}

/**
 * Connects to the client's browser once its main window is there. Whoever is connected while the page takes the place of
 * the one before it may never hear of that.
 */
export async function attach(port, { timeout = 30_000 } = {}) {
  const end = Date.now() + timeout;
  while (!(await isOpen(port).catch(() => false))) {
    if (Date.now() > end) throw new Error("the main window did not open");
    await wait(100);
  }
  return puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
}

export async function mainPage(browser, { timeout = 30_000 } = {}) {
  const end = Date.now() + timeout;
  for (;;) {
    const page = (await browser.pages()).find((page) => isMain(page.url()));
    if (page) return page;
    if (Date.now() > end) throw new Error("the main window did not open");
    await wait(200);
  }
}
