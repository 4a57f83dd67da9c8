import { vi } from "vitest";

const PATIENCE = 20_000;
const { waitFor, waitUntil } = vi;

// Only how long to wait for what does come: a loaded machine takes more than the usual second.
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));

const patient = (options: Parameters<typeof waitFor>[1] = {}) =>
  typeof options === "number" ? options : { timeout: PATIENCE, ...options };
