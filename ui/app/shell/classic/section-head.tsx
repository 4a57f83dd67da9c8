import { IconButton } from "@core";
import { Plus } from "lucide-react";

export interface SectionHeadProps {
  label: string;
  count?: number;
  add?: { label: string; onClick: () => void };
}

/** A section's name, and the button that adds to it. */
export const SectionHead = ({ label, count, add }: SectionHeadProps) => (
  <div className="sec">
    <span className="sec-label">{label}</span>
    <span className="grow">{count}</span>
    {add && <IconButton icon={Plus} size="sm" className="stay" {...add} />}
  </div>
);
