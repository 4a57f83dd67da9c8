/*
 * Draws one bucket of the user's work under a heading that opens and closes its list. The
 * callbacks and the current time pass through unchanged to the rows, which exist only while the
 * section is open.
 */
import { Icon, mergeClassNames } from "@core";
import { ChevronRight, type LucideIcon } from "lucide-react";
import { useState } from "react";
import type { MyCrewlineWork } from "../../../crewline";
import { MyWorkRow, type MyWorkRowProps } from "./my-work-row";

export interface MyWorkSectionProps extends Omit<MyWorkRowProps, "task"> {
  title: string;
  icon: LucideIcon;
  bucket: MyCrewlineWork["buckets"][keyof MyCrewlineWork["buckets"]];
  accent?: "danger";
  defaultOpen?: boolean;
}

/** A part of the user's work, which folds. */
export function MyWorkSection({ title, icon, bucket, accent, defaultOpen = false, ...row }: MyWorkSectionProps) {
  // defaultOpen counts at the first render only; later the user's choice stands, through reloads
  // too, for as long as the section stays mounted.
  const [isOpen, setOpen] = useState(defaultOpen);
  const { items, total, truncated } = bucket;
  // This return must stay below useState, since React needs the same hooks on each render. The
  // total decides, not the items: with 120 tasks and 50 sent, the heading shows 120 and "showing
  // 50".
  if (total === 0) return null;
  return (
    <section className="my-work-part">
      <h2>
        <button
          type="button"
          className={mergeClassNames("my-work-head", accent && "tone-danger")}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <Icon icon={icon} className="mark" />
          <span>{title}</span>
          <span>{total}</span>
          {truncated && <span className="meta">{`showing ${items.length}`}</span>}
          <Icon icon={ChevronRight} size="sm" />
        </button>
      </h2>
      {isOpen && (
        <ul>
          {items.map((task) => (
            <MyWorkRow key={task.id} task={task} {...row} />
          ))}
        </ul>
      )}
    </section>
  );
}
