/*
 * Shows a filter bar, a table, a pager and an edit form working together on made-up readings. The
 * search text and the state narrow the rows on each render, and the table gets what is left. The
 * edit button of a row puts its reading into `edited`, which marks the row as current and opens
 * the form; setting it to null closes the form. Sending only waits for a second, so the readings
 * themselves never change.
 */
import { PencilLine, UserRound } from "lucide-react";
import { useState } from "react";
import { DialogLine, FormDialog } from "../../overlay";
import { CheckList, FilterBar, Pager, Table, type TableColumn } from "../../tables";
import { Avatar } from "../avatar";
import { Button } from "../button";
import { Field } from "../field";
import { IconButton } from "../icon-button";
import { Select } from "../select";
import { StateLabel } from "../state-label";

interface Reading {
  id: string;
  place: string;
  grower: string;
  values: number;
  isDry: boolean;
}

/**
 * Four places and three growers run through the rows at different lengths, so the same pair comes
 * back every twelve rows.
 */
const PLACES = ["Kellerweg", "Sonnenuhr", "Moselle north slope, upper row", "Steep row"];
const GROWERS = ["Ines Haverkamp", "Tomasz Wrona", "Maximiliane von Oertzen-Brandt"];
/**
 * Computed from the position, so the rows are the same on every load. Row 0 is S-1 at Kellerweg
 * with the value 0, and wet, since 0 % 5 is 0; row 1 is S-2 with 7919 % 1000 = 919, and dry. One
 * row in five is wet. The factor shares no divisor with 1000, so the values look shuffled and each
 * from 0 to 999 comes up five times.
 */
const READINGS = Array.from(
  { length: 5000 },
  (_, at): Reading => ({
    id: `S-${at + 1}`,
    place: PLACES[at % PLACES.length] ?? "",
    grower: GROWERS[at % GROWERS.length] ?? "",
    values: (at * 7919) % 1000,
    isDry: at % 5 > 0,
  }),
);

const STATES = [
  { value: "all", label: "All" },
  { value: "dry", label: "Dry" },
];

/** What the pages with lists are made of: 5,000 rows, and the form that changes one. */
export function TablePart() {
  const [search, setSearch] = useState("");
  const [state, setState] = useState("all");
  // Holds the reading itself, not its id: the form takes its title, avatar and first grower from
  // it.
  const [edited, setEdited] = useState<Reading | null>(null);
  // Lives outside the form, so the ticks stay when it closes and are the same for whichever
  // reading is opened next. With none left, the form's check returns its message instead of null.
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set(["S-1"]));
  const [page, setPage] = useState(1);
  const columns: TableColumn<Reading>[] = [
    {
      title: "Station",
      kind: "name",
      sortBy: ({ id }) => id,
      cell: ({ id, place }) => (
        <>
          <span className="cut strong">{id}</span>
          <span className="cut sub">{place}</span>
        </>
      ),
    },
    { title: "Grower", yields: true, sortBy: ({ grower }) => grower, cell: ({ grower }) => grower },
    { title: "Values", kind: "number", sortBy: ({ values }) => values, cell: ({ values }) => values },
    {
      title: "State",
      cell: ({ isDry }) => <StateLabel tone={isDry ? "ok" : "danger"}>{isDry ? "Dry" : "Wet"}</StateLabel>,
    },
    {
      title: "Actions",
      kind: "number",
      cell: (reading) => <IconButton icon={PencilLine} label="Edit" onClick={() => setEdited(reading)} />,
    },
  ];
  // Id and place are searched as one text without regard to case, so "s-12 s" finds S-12 at the
  // Steep row. An empty search is part of any text and lets every row through. Any state other
  // than "all" keeps the dry ones.
  const rows = READINGS.filter(
    ({ id, place, isDry }) =>
      `${id} ${place}`.toLowerCase().includes(search.toLowerCase()) && (state === "all" || isDry),
  );
  return (
    <section className="sheet-table scroll">
      <FilterBar label="Search stations" search={search} onSearch={setSearch}>
        <Select fit aria-label="State" options={STATES} value={state} onChange={setState} />
      </FilterBar>
      <Table
        label="Stations"
        columns={columns}
        rows={rows}
        keyOf={({ id }) => id}
        lead={({ grower }) => <Avatar name={grower} />}
        current={edited?.id}
        empty={<p className="dialog-words">No station is called that.</p>}
      />
      <Pager page={page} isLast={page === 3} onPage={setPage} />
      {edited && (
        <FormDialog
          mark={<Avatar name={edited.grower} />}
          title={edited.id}
          submitLabel="Update"
          busyLabel="Saving..."
          acts={<Button onClick={() => setEdited(null)}>Cancel</Button>}
          check={() => (chosen.size > 0 ? null : "Somebody has to look after it")}
          send={() => new Promise((resolve) => setTimeout(resolve, 1000))}
          onClose={() => setEdited(null)}
        >
          <DialogLine icon={UserRound}>
            <Field aria-label="Grower" defaultValue={edited.grower} data-autofocus="" />
          </DialogLine>
          <CheckList label="Stations" items={READINGS.slice(0, 4)} chosen={chosen} onChange={setChosen}>
            {({ id, place }) => (
              <span className="grow">
                {id} <span className="meta">{place}</span>
              </span>
            )}
          </CheckList>
        </FormDialog>
      )}
    </section>
  );
}
