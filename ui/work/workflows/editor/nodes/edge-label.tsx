import { Field } from "@core";
import { BRANCH_LABEL_MAX } from "../../model";
import { StoredChoice } from "../fields/stored-choice";

/** The words that the engine knows for what came out. Other nodes' edges may be called anything. */
const VERDICTS: ReadonlyMap<string | undefined, { labels: readonly string[]; title: string; rowTitle: string }> =
  new Map([
    [
      "expression_branch",
      {
        labels: ["true", "false"],
        title: "Which branch this edge represents",
        rowTitle: "Branch this edge represents",
      },
    ],
    [
      "evaluate_goal",
      {
        labels: ["met", "not-met"],
        title: "Which verdict this edge represents",
        rowTitle: "Verdict this edge represents",
      },
    ],
  ]);

export interface EdgeLabelProps {
  /** The type of the node that the edge leaves; none is chosen yet in the form. */
  from: string | undefined;
  value: string;
  onChange: (label: string) => void;
  /** In the list, where only branches have words to change. */
  inRow?: boolean;
}

export function EdgeLabel({ from, value, onChange, inRow }: EdgeLabelProps) {
  const verdict = VERDICTS.get(from);
  if (verdict) {
    const title = inRow ? verdict.rowTitle : verdict.title;
    return (
      <StoredChoice
        className="flow-choice"
        aria-label={title}
        title={title}
        options={[{ value: "", label: "label…" }, ...verdict.labels.map((label) => ({ value: label, label }))]}
        value={value}
        onChange={onChange}
      />
    );
  }
  const isCondition = from === "condition";
  if (inRow && !isCondition) return value ? <span className="flow-tag">{value}</span> : null;
  const title = isCondition
    ? inRow
      ? "Branch label the model picks by"
      : "The model picks a branch by this label (required)"
    : "Optional edge label";
  return (
    <Field
      className="flow-choice"
      aria-label={title}
      title={title}
      placeholder={isCondition && !inRow ? "branch label" : "label"}
      maxLength={BRANCH_LABEL_MAX}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
