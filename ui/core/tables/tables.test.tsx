import { fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { Button } from "../look";
import { ShownPart, sortRows, Table, type TableColumn, withAllToggled } from ".";

interface Station {
  id: string;
  name: string;
  readings: number | null;
}

const station = (id: string, readings: number | null): Station => ({ id, name: `Station ${id}`, readings });
const columns: TableColumn<Station>[] = [
  { title: "Name", kind: "name", cell: ({ name }) => name, sortBy: ({ name }) => name },
  { title: "Readings", kind: "number", cell: ({ readings }) => readings, sortBy: ({ readings }) => readings },
  { title: "Note", yields: true, cell: () => "wet" },
  { title: "Actions", cell: ({ id }) => [<Button key="a">Open {id}</Button>, <Button key="b">Drop {id}</Button>] },
];
const show = (rows: Station[]) =>
  render(<Table label="Stations" columns={columns} rows={rows} keyOf={({ id }) => id} empty="Nothing measures." />);
const names = () => screen.getAllByRole("rowheader").map((cell) => cell.textContent);

/** A page without layout has no widths. */
const beWide = (width: number) => vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(width);
afterEach(() => void vi.restoreAllMocks());

it.each([
  ["numbers in texts by value", ["T-10", "T-9"], ["T-9", "T-10"], ["T-10", "T-9"]],
  ["case and accents aside, equals in their order", ["é", "E", "a"], ["a", "é", "E"], ["é", "E", "a"]],
  ["what is missing last both ways", [null, 2, "", 10], [2, 10, null, ""], [10, 2, null, ""]],
])("sorts %s", (_, values, up, down) => {
  const rows: (string | number | null)[] = values;
  expect(sortRows(rows, (value) => value, "ascending")).toEqual(up);
  expect(sortRows(rows, (value) => value, "descending")).toEqual(down);
});

it("sorts up, down and not at all with each press on a head", async () => {
  show([station("9", 5), station("10", null), station("1", 70)]);
  const user = userEvent.setup();
  const head = screen.getByRole("button", { name: "Readings" });
  const states = [];
  for (let press = 0; press < 4; press++) {
    states.push([head.closest("th")?.getAttribute("aria-sort"), ...names()]);
    await user.click(head);
  }
  expect(states).toEqual([
    ["none", "Station 9", "Station 10", "Station 1"],
    ["ascending", "Station 9", "Station 1", "Station 10"],
    ["descending", "Station 1", "Station 9", "Station 10"],
    ["none", "Station 9", "Station 10", "Station 1"],
  ]);
});

it("keeps names and numbers where it is narrow", () => {
  const heads = () => screen.getAllByRole("columnheader").map((head) => head.textContent);
  beWide(500);
  const { unmount } = show([station("1", 1)]);
  expect(heads()).toEqual(["Name", "Readings", "Actions"]);
  unmount();
  beWide(900);
  show([station("1", 1)]);
  expect(heads()).toEqual(["Name", "Readings", "Note", "Actions"]);
});

function Deleting() {
  const [rows, setRows] = useState(["a", "b", "c"]);
  const drop = (id: string) => setRows(rows.filter((other) => other !== id));
  const cell = (id: string) => <Button onClick={() => drop(id)}>Drop {id}</Button>;
  return <Table label="Letters" columns={[{ title: "Actions", cell }]} rows={rows} keyOf={String} empty="None" />;
}

describe("the keyboard", () => {
  it("goes from a control to the same one of another row, and no further than the last", async () => {
    show([station("1", 1), station("2", 2), station("3", 3)]);
    const user = userEvent.setup();
    screen.getByRole("button", { name: "Drop 1" }).focus();
    const visited = [];
    for (const key of ["ArrowDown", "End", "ArrowDown", "ArrowUp", "Home"]) {
      await user.keyboard(`{${key}}`);
      visited.push(document.activeElement?.textContent);
    }
    expect(visited).toEqual(["Drop 2", "Drop 3", "Drop 3", "Drop 2", "Drop 1"]);
  });

  it("is not lost with the row that was deleted", () => {
    render(<Deleting />);
    for (const [dropped, next] of [
      ["b", "Drop c"],
      ["c", "Drop a"],
    ]) {
      const button = screen.getByRole("button", { name: `Drop ${dropped}` });
      button.focus();
      fireEvent.click(button);
      expect(document.activeElement?.textContent).toBe(next);
    }
  });
});

it("draws only what can be seen of 5,000 rows, and tells how many there are", () => {
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockImplementation(function (this: HTMLElement) {
    return this.className === "scroll" ? 600 : 30;
  });
  const rows = Array.from({ length: 5000 }, (_, index) => station(String(index), index));
  render(
    <div className="scroll">
      {<Table label="Stations" columns={columns} rows={rows} keyOf={({ id }) => id} empty="" />}
    </div>,
  );
  const table = screen.getByRole("table");
  const drawn = within(table).getAllByRole("rowheader");
  expect(drawn[0]?.textContent).toBe("Station 0");
  expect(drawn.length).toBeLessThan(100);
  expect(table.getAttribute("aria-rowcount")).toBe("5001");
});

it("ticks and unticks what is listed, and leaves what is not", () => {
  const items = [{ id: "a" }, { id: "b" }];
  const all = withAllToggled(items, new Set(["a", "hidden"]));
  expect([...all].sort()).toEqual(["a", "b", "hidden"]);
  expect([...withAllToggled(items, all)]).toEqual(["hidden"]);
});

it("draws of a long list what was scrolled to, and whatever has to be there", async () => {
  const all = Array.from({ length: 1000 }, (_, place) => place);
  const rows = (least?: number) => (
    <ul>
      <ShownPart of={all} least={least} inList>
        {(place) => <li key={place}>{place}</li>}
      </ShownPart>
    </ul>
  );
  const drawn = () => screen.getAllByText(/^\d+$/).length;
  const { rerender } = render(rows());
  const seen = [drawn()];
  rerender(rows(300));
  seen.push(drawn());
  await userEvent.click(screen.getByRole("button", { name: "+700 more" }));
  seen.push(drawn());
  rerender(rows(1000));
  seen.push(drawn());
  expect(seen).toEqual([200, 300, 500, 1000]);
  expect(screen.queryByRole("button")).toBeNull();
});
