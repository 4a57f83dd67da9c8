import { cleanup, configure } from "@testing-library/react";
import { afterEach } from "vitest";

// Only how long to wait for what does come: a loaded machine takes more than the usual second.
configure({ asyncUtilTimeout: 8000 });

afterEach(() => {
  cleanup();
  localStorage.clear();
  sessionStorage.clear();
});
