/*
 * Clicks through the real picker with a stubbed system query and host, and compares the root's
 * classes, the storage and what the host was told.
 */
import { act, render, renderHook, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { ThemePicker } from "./theme-picker";
import { useIsDarkTheme } from "./use-is-dark-theme";

afterEach(() => {
  vi.unstubAllGlobals();
  // The root element outlives the unmounted picker, and its classes would leak into the next test.
  document.documentElement.className = "";
});

/** The operating system's choice, which can change while the page is open. */
function systemTheme(dark: boolean) {
  // One query object serves all calls, so the picker listens on the same one whose `matches` is
  // read when the mode is applied.
  const query = Object.assign(new EventTarget(), { matches: dark });
  vi.stubGlobal("matchMedia", () => query);
  return (next: boolean) => {
    // Set before the event, because the listener reads it at once.
    query.matches = next;
    query.dispatchEvent(new Event("change"));
  };
}

it("applies, stores and mirrors what is picked, and follows the system where that is chosen", async () => {
  const user = userEvent.setup();
  const changeSystem = systemTheme(false);
  const mirrored = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("qor", { setThemeMode: mirrored });
  const { classList } = document.documentElement;
  render(<ThemePicker />);
  // Nothing is stored yet, so the mode is "dark" although the system is light.
  expect(classList.contains("dark")).toBe(true);

  await user.click(screen.getByRole("button", { name: "Change theme" }));
  await user.click(screen.getByRole("button", { name: "Ocean" }));
  expect([...classList].sort()).toEqual(["dark", "theme-ocean"]);
  await user.click(screen.getByRole("button", { name: "Zinc" }));
  await user.click(screen.getByRole("radio", { name: "Light" }));
  expect([...classList]).toEqual([]);
  expect([localStorage.getItem("theme-color"), localStorage.getItem("theme-mode")]).toEqual(["default", "light"]);
  expect(mirrored).toHaveBeenLastCalledWith("light");

  await user.click(screen.getByRole("radio", { name: "System" }));
  const { result } = renderHook(useIsDarkTheme);
  expect(result.current).toBe(false);
  // The hook hears of the class through a MutationObserver, which reports in a microtask; the
  // async `act` waits for that.
  await act(async () => changeSystem(true));
  expect(result.current).toBe(true);
  expect(localStorage.getItem("theme-mode")).toBe("system");
});
