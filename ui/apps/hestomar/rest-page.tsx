import type { SharedQuery } from "@core";
import { askConfirm, type Loaded, pollWhileVisible, Table, type TableColumn, useLoaded } from "@core";
import { type ReactNode, useEffect } from "react";
import { askHestomar } from "./hestomar-rest";

const POLL_MS = 10_000;

export interface HestomarAct {
  title: string;
  message: string;
  confirmLabel: string;
  method?: "POST" | "DELETE";
  path: string;
}

export interface RestPageProps<T extends { id: string }> {
  query: SharedQuery<"all", T[]>;
  label: string;
  columns: (act: (what: HestomarAct) => void) => readonly TableColumn<T>[];
  empty: ReactNode;
  /** Buttons for all of them. */
  tools: (loaded: Loaded<T[]>, act: (what: HestomarAct) => void) => ReactNode;
}

/** A list of Hestomar's own, as it is now. */
export function RestPage<T extends { id: string }>({ query, label, columns, empty, tools }: RestPageProps<T>) {
  const loaded = useLoaded("all", query);
  const { reload } = loaded;
  useEffect(() => pollWhileVisible(() => void reload({ quiet: true }), POLL_MS, document), [reload]);
  /** Everything that Hestomar is told to do is confirmed first: it acts on this computer. */
  const act = async ({ method = "POST", path, ...question }: HestomarAct) => {
    const variant = method === "DELETE" ? "destructive" : undefined;
    if (await askConfirm({ ...question, variant, act: () => askHestomar({ method, path }) })) await reload();
  };
  return (
    <>
      <div className="hestomar-tools acts">{loaded.value && tools(loaded, act)}</div>
      <div className="scroll grow">
        <Table
          label={label}
          columns={columns(act)}
          rows={loaded.value ?? []}
          keyOf={({ id }) => id}
          loaded={loaded}
          empty={empty}
        />
      </div>
    </>
  );
}
