import { Button, Icon, mergeClassNames, type Tone } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { cleanText, type MissionProjection } from "../mission";

/** What the sections offer beside what they tell. */
export interface MissionDetailActions {
  onOpenTask: (taskId: string) => void;
  canOpenTask: boolean;
  onOpenActivity: () => void;
  onAsk: (mission: MissionProjection) => void;
}

export interface SectionProps {
  title: string;
  /** Beside the title. */
  count?: ReactNode;
  isUrgent?: boolean;
  children: ReactNode;
}

/** A part of the mission, under a line with its name. */
export const Section = ({ title, count, isUrgent, children }: SectionProps) => (
  <section aria-label={title}>
    <div className="rule">
      <h2>{title}</h2>
      {isUrgent ? <b>{count}</b> : count}
    </div>
    {children}
  </section>
);

export interface DetailItemProps {
  icon: LucideIcon;
  tone?: Tone;
  title: ReactNode;
  /** The key of its task. */
  tag?: string | null;
  end?: ReactNode;
  /** Offers to open a task; its name for who cannot see where the button stands. */
  task?: { id: string; name: string; actions: MissionDetailActions };
  children?: ReactNode;
}

export const DetailItem = ({ icon, tone, title, tag, end, task, children }: DetailItemProps) => (
  <li className="item">
    <span className={mergeClassNames("mark", tone && `tone-${tone}`)}>
      <Icon icon={icon} />
    </span>
    <div className="item-body">
      <div className="item-line">
        <span className="item-title">
          {title} {tag && <span className="key-tag">{cleanText(tag, 40)}</span>}
        </span>
        {task && (
          <Button
            kind="quiet"
            small
            className="item-act"
            aria-label={task.name}
            disabled={!task.actions.canOpenTask}
            onClick={() => task.actions.onOpenTask(task.id)}
          >
            Open task
          </Button>
        )}
        {end && <span className="item-end">{end}</span>}
      </div>
      {children && <div className="meta">{children}</div>}
    </div>
  </li>
);
