/*
 * Gives TypeScript callers the types of the plain JavaScript in `attach.mjs`.
 */
import type { Browser, Page } from "puppeteer-core";

export function attach(port: number, options?: { timeout?: number }): Promise<Browser>;
export function mainPage(browser: Browser, options?: { timeout?: number }): Promise<Page>;
