import type { SharedQuery } from "@core";
import { askConfirm, type Loaded, pollWhileVisible, Table, type TableColumn, useLoaded } from "@core";
import { type ReactNode, useEffect } from "react";
import { askHestomar } from "./hestomar-rest";

const POLL_MS = 10_000;

/** Everything that Hestomar is told to do is confirmed first: it acts on this computer. */
export const confirmed = (title: string, message: string, confirmLabel: string, method: string, path: string) =>
  askConfirm({
    ...{ title, message, confirmLabel, variant: method === "DELETE" ? "destructive" : undefined },
    act: () => askHestomar({ method, path }),
  });

export interface RestPageProps<T extends { id: string }> {
  query: SharedQuery<"all", T[]>;
  label: string;
  columns: (loaded: Loaded<T[]>) => readonly TableColumn<T>[];
  empty: ReactNode;
  /** Buttons for all of them. */
  tools: (loaded: Loaded<T[]>) => ReactNode;
}

/** A list of Hestomar's own, as it is now. */
export function RestPage<T extends { id: string }>({ query, label, columns, empty, tools }: RestPageProps<T>) {
  const loaded = useLoaded("all", query);
  const { reload } = loaded;
  useEffect(() => pollWhileVisible(() => void reload({ quiet: true }), POLL_MS, document), [reload]);
  return (
    <>
      <div className="hestomar-tools acts">{loaded.value && tools(loaded)}</div>
      <div className="scroll grow">
        <Table
          label={label}
          columns={columns(loaded)}
          rows={loaded.value ?? []}
          keyOf={({ id }) => id}
          loaded={loaded}
          empty={empty}
        />
      </div>
    </>
  );
}
