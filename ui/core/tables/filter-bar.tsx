import { Search } from "lucide-react";
import type { ReactNode } from "react";
import { Icon, SearchField } from "../look";

export interface FilterBarProps {
  /** Names the search field, such as "Search users". */
  label: string;
  search: string;
  onSearch: (text: string) => void;
  placeholder?: string;
  /** What else narrows the table, such as a `Select` that is `fit`. */
  children?: ReactNode;
}

/** Stands above a table that can be searched and narrowed, and stays in view with its head. */
export const FilterBar = ({ label, search, onSearch, placeholder = `${label}...`, children }: FilterBarProps) => (
  <search className="filter-bar">
    <Icon icon={Search} className="mark" />
    <SearchField bare label={label} placeholder={placeholder} value={search} onChange={onSearch} />
    <span className="grow" />
    {children}
  </search>
);
