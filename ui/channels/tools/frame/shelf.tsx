import { Icon, mergeClassNames } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import "./shelf.css";

/** What the channel has of a kind, one below the other. */
export const Shelf = ({ className, ...rest }: ComponentProps<"div">) => (
  <div className={mergeClassNames("scroll shelf", className)} {...rest} />
);

export interface ShelfItemProps extends Omit<ComponentProps<"button">, "title"> {
  /** An icon, or an emoji that the channel has given it. */
  icon: LucideIcon | string;
  title: ReactNode;
  /** Stands at the end of the title's line. */
  aside?: ReactNode;
  /** Below the title: who has changed it, and when. */
  children?: ReactNode;
}

export const ShelfItem = ({ icon, title, aside, className, children, ...rest }: ShelfItemProps) => (
  <button type="button" className={mergeClassNames("item shelf-item", className)} {...rest}>
    <span className="mark">{typeof icon === "string" ? icon : <Icon icon={icon} />}</span>
    <span className="item-body">
      <span className="item-line">
        <span className="item-title strong cut">{title}</span>
        {aside}
      </span>
      {children}
    </span>
  </button>
);

/** The line in which another one gets its name. */
export const AddItem = ({ className, ...rest }: ComponentProps<"form">) => (
  <form className={mergeClassNames("add-item", className)} {...rest} />
);
