import { cleanup, configure } from "@testing-library/react";
import { afterEach } from "vitest";

// Only how long to wait for what does come: a loaded machine takes more than the usual second.
configure({ asyncUtilTimeout: 20_000 });

// What jsdom has not.
if (!Reflect.get(globalThis, "CSS"))
  Reflect.set(globalThis, "CSS", { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") });
URL.createObjectURL = () => "blob:file";
URL.revokeObjectURL = () => {};
Reflect.set(globalThis, "requestIdleCallback", setTimeout);
Reflect.set(globalThis, "cancelIdleCallback", clearTimeout);
// Browsers answer with a promise, which an effect or a ref must not hand on as its clean-up.
Element.prototype.scrollIntoView = () => Promise.resolve();

afterEach(() => {
  cleanup();
  localStorage.clear();
  sessionStorage.clear();
});
