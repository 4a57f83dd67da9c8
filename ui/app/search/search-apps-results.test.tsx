import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { memo } from "react";
import { afterEach, expect, it, vi } from "vitest";
import { appSearchSlot, type CommandSurfaceTarget } from "./app-search-slot";
import { SearchAppsResults } from "./search-apps-results";

const drawn = vi.fn();
const ORCHARD = { id: "orchard", name: "Orchard" };
const CELLAR = { id: "cellar", name: "Cellar" };

const NativeSurfaceSlot = memo(({ target }: { target: CommandSurfaceTarget }) => {
  drawn(target.query);
  return <button type="button">{`${target.app.name}: ${target.query}`}</button>;
});

afterEach(() => {
  delete appSearchSlot.parts;
});

it("asks the apps once the user pauses, and draws none anew that is asked the same", async () => {
  appSearchSlot.parts = {
    commandSurfaceTarget: ({ id, name }, query) => ({ target: "command", app: { id, name }, query: query.trim() }),
    // Cellar is filtered out; a draw of it would add a second call to the record.
    appsWithNativeSurface: (targetOf) => [ORCHARD, CELLAR].filter((app) => targetOf(app).app.name === "Orchard"),
    NativeSurfaceSlot,
  };
  const onEscape = vi.fn();
  const results = (query: string) => <SearchAppsResults query={query} onEscape={onEscape} />;
  const { rerender, container } = render(results(""));
  for (const query of ["p", "pe", "pear"]) rerender(results(query));
  const answer = await screen.findByText("Orchard: pear");
  rerender(results("pear "));
  // 300 ms outlast the pause of 250 ms, so "pear " does settle; trimmed it is "pear" again, and
  // the target stays the same object.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(drawn.mock.calls).toEqual([["pear"]]);

  answer.focus();
  await userEvent.keyboard("{Escape}");
  expect(onEscape).toHaveBeenCalledOnce();
  rerender(results(" "));
  expect(container.textContent).toBe("");
});
