import type { BlockElementType, RichBlock } from "../../rich-blocks";
import { MAX_PARTS } from "./reading-cost";

/** In the parts that a text is drawn with. A row may have twelve cells. */
const PARTS: Record<BlockElementType, number> = { card: 12, select: 15, row: 12, input: 5, button: 3, option: 3 };
const PARTS_AROUND = 5;

/** What drawing a block costs, as a share of what a text may cost at once. */
export const blockCost = ({ elements }: RichBlock): number =>
  elements.reduce((parts, { type }) => parts + PARTS[type], PARTS_AROUND) / MAX_PARTS;
