import { Bones, Icon } from "@core";
import { CircleAlert } from "lucide-react";
import type { ListStatus } from "../model/use-list-status";

/** A list that is on its way, or did not come. It is asked for again by itself; the button only hastens it. */
export const ListPending = ({ list }: { list: ListStatus }) =>
  list.failed ? (
    <button type="button" className="row" onClick={list.reload}>
      <span className="mark tone-danger">
        <Icon icon={CircleAlert} />
      </span>
      <span className="grow cut">Could not load</span>
      <span className="strong">Retry</span>
    </button>
  ) : (
    <Bones count={4} />
  );
