import { ListCellView } from "../cells";
import type { ListViewProps } from "../list-view-props";
import { isEmptyCellValue, type ListColumn, type ListItem } from "../record";
import "./board.css";

const MAX_FACTS = 3;

/** The columns that a card may tell of: not its name, and not the one that the view itself shows. */
export const factColumns = (columns: readonly ListColumn[], own: ListColumn | undefined): ListColumn[] =>
  columns.filter((column) => !column.isPrimary && column !== own).slice(0, MAX_FACTS);

export interface ItemFactsProps extends Pick<ListViewProps, "members"> {
  item: ListItem;
  columns: readonly ListColumn[];
}

/** What a card says below its name. */
export const ItemFacts = ({ item, columns, members }: ItemFactsProps) => (
  <dl className="list-facts">
    {columns
      .filter(({ id }) => !isEmptyCellValue(item.fieldValues[id]))
      .map((column) => (
        <div key={column.id}>
          <dt>{column.name}:</dt>
          <dd>
            <ListCellView column={column} value={item.fieldValues[column.id]} members={members} />
          </dd>
        </div>
      ))}
  </dl>
);
