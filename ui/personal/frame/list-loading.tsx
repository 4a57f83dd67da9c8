import { Bones, Busy } from "@core";

/** What a list shows while it loads: its own shape, or a word beside what was there before. */
export function ListLoading({
  text,
  hasRows,
  bones = "rows",
}: {
  text: string;
  hasRows: boolean;
  bones?: "rows" | "messages";
}) {
  if (!hasRows) return <Bones shape={bones} label={text} />;
  return (
    <p className="list-loading" role="status">
      <Busy />
      {text}
    </p>
  );
}
