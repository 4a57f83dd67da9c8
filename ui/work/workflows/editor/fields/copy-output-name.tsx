import { IconButton, useCopied } from "@core";
import { Braces, Check } from "lucide-react";

/** What later texts call the output of a step. It holds the step's id, which stands nowhere else. */
export function CopyOutputName({ id }: { id: string }) {
  const { copied, copy } = useCopied<"name">();
  const name = `{{node_${id}}}`;
  return (
    <IconButton
      icon={copied ? Check : Braces}
      size="sm"
      label={`Copy ${name}`}
      tooltip={copied ? "Copied" : `Copy ${name}`}
      onClick={() => copy("name", name)}
    />
  );
}
