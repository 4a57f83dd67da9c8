// The window of a running client whose browser has its debugging port open (QOR_DEBUG_PORT).
import puppeteer from "puppeteer-core";

const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

/** Connects to the client's browser, waiting until it is there. */
export async function attach(port, { timeout = 30_000 } = {}) {
  const end = Date.now() + timeout;
  for (;;) {
    try {
      return await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
    } catch (error) {
      if (Date.now() > end) throw error;
      await wait(200);
    }
  }
}

export async function mainPage(browser, { timeout = 30_000 } = {}) {
  const end = Date.now() + timeout;
  for (;;) {
    const page = (await browser.pages()).find(
      (p) => /index\.html|127\.0\.0\.1|localhost/.test(p.url()) && !p.url().includes("popover"),
    );
    if (page) return page;
    if (Date.now() > end) throw new Error("the main window did not open");
    await wait(200);
  }
}
