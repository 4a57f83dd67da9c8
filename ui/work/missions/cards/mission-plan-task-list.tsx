/*
 * Lists proposed tasks with their capability, description and acceptance criteria. Every text goes
 * through cleanText with a limit of its own, as the words come from an agent. TextList does the
 * same for plain lists and also serves the mission proposal card.
 */
import { countText } from "@core";
import { cleanText, type MissionTask } from "../mission";

/** The tasks of a proposal, whole: the user confirms all of their words. */
export function MissionPlanTaskList({ tasks }: { tasks: readonly MissionTask[] }) {
  // A proposal without tasks shows no "0 tasks" heading.
  if (tasks.length === 0) return null;
  return (
    <div className="proposed">
      <h4>{countText(tasks.length, "task")}</h4>
      <ol>
        {tasks.map(({ title, capability, description, acceptanceCriteria }, index) => (
          <li key={index}>
            <b className="strong">{cleanText(title, 300)}</b>
            {capability && <span className="meta"> · {cleanText(capability, 64)}</span>}
            {description && (
              // biome-ignore lint/a11y/noNoninteractiveTabindex: a long one scrolls, also by keys
              <div className="proposed-words scroll" tabIndex={0}>
                {cleanText(description, 4000, true)}
              </div>
            )}
            <TextList texts={acceptanceCriteria} max={500} />
          </li>
        ))}
      </ol>
    </div>
  );
}

/**
 * The index is the key because two texts may be alike; this suits a list that is not reordered
 * while shown. An empty list gives false, which React leaves out.
 */
export const TextList = ({ texts, max }: { texts: readonly string[]; max: number }) =>
  texts.length > 0 && (
    <ul>
      {texts.map((text, index) => (
        <li key={index}>{cleanText(text, max, true)}</li>
      ))}
    </ul>
  );
