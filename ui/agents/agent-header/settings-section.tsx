/*
 * The two building blocks of the settings pages: a header with a link to where things are changed,
 * and a list item for one entry. Both only draw their props and keep no state. The card is an li,
 * so it has to stand in a list.
 */
import { Icon } from "@core";
import { ArrowUpRight } from "lucide-react";
import type { ReactNode } from "react";

export interface SettingsSectionHeaderProps {
  title: string;
  description?: string;
  /** Where this is changed. */
  href: string;
  /**
   * "Open in Agent Studio" when absent.
   */
  linkLabel?: string;
  action?: ReactNode;
}

export const SettingsSectionHeader = (props: SettingsSectionHeaderProps) => (
  <header className="settings-head">
    <div className="grow">
      <h2>{props.title}</h2>
      {props.description && <p className="meta">{props.description}</p>}
    </div>
    {props.action}
    <a className="btn quiet small flush-end" href={props.href}>
      {props.linkLabel ?? "Open in Agent Studio"}
      <Icon icon={ArrowUpRight} size="sm" />
    </a>
  </header>
);

export interface SettingsCardProps {
  /**
   * Its place is kept even when there is none.
   */
  mark?: ReactNode;
  title: string;
  mono?: boolean;
  /** What stands after the title. */
  facts?: ReactNode;
  /**
   * Drawn inside a p, so only inline content fits; an empty string leaves the paragraph out.
   */
  children?: ReactNode;
}

/** One thing that belongs to the agent. */
export const SettingsCard = ({ mark, title, mono, facts, children }: SettingsCardProps) => (
  <li className="item">
    <span className="mark">{mark}</span>
    <div className="item-body">
      <div className="item-line">
        <span className={mono ? "item-title mono" : "item-title strong"}>{title}</span>
        {facts}
      </div>
      {children && <p className="settings-words">{children}</p>}
    </div>
  </li>
);
