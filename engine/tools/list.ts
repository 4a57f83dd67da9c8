/**
 * Describes how lists, columns, saved views and items are held, and gives the templates from which
 * new lists start. Items and views refer to columns by id, so renaming a column touches neither.
 * The create method in lists.ts turns a template into a list: it gives the columns fresh ids and
 * marks the first as primary.
 */
export interface Column {
  id: string;
  name: string;
  type: "text" | "number" | "date" | "select" | "multi_select" | "user" | "checkbox" | "link" | "rating" | "ai";
  options?: unknown;
  isPrimary: boolean;
  width?: number;
}

export interface View {
  id: string;
  name: string;
  isDefault: boolean;
  layout: "table";
  filters: { columnId: string; operator: string; value?: unknown }[];
  sortBy: { columnId: string; direction: "asc" | "desc" }[];
  groupBy: string | null;
  visibleColumns: string[];
}

/**
 * One record that holds its columns and views as well. Items are not in it; they are stored under
 * the list's id.
 */
export interface List {
  id: string;
  channelId: string;
  name: string;
  description: string | null;
  icon: string;
  template: keyof typeof templates | null;
  defaultView: "table" | "board" | "calendar" | "gallery" | "gantt";
  todoMode: boolean;
  triggerAgentId: string | null;
  columns: Column[];
  views: View[];
}

/**
 * It names no list, since the id it is stored under tells that. The keys of fieldValues are column
 * ids, and a cleared column has no key rather than a null.
 */
export interface Item {
  id: string;
  fieldValues: Record<string, unknown>;
  completed: boolean;
  createdByType: "agent" | "user";
}

/**
 * A column is written as name, type and, where needed, options. The other fields are copied into
 * the new list unchanged.
 */
type Template = Pick<List, "icon" | "defaultView" | "todoMode"> & { columns: [string, Column["type"], unknown?][] };

/**
 * For example, choices(["New", "blue"]) gives [{ value: "New", color: "blue" }].
 */
const choices = (...values: [string, string][]) => values.map(([value, color]) => ({ value, color }));

/** The first column of each holds the item's name. */
export const templates = {
  todo: {
    icon: "✅",
    defaultView: "table",
    todoMode: true,
    columns: [
      ["Task", "text"],
      ["Assignee", "user"],
      ["Due", "date"],
    ],
  },
  bug_tracker: {
    icon: "🐛",
    defaultView: "table",
    todoMode: false,
    columns: [
      ["Title", "text"],
      ["Status", "select", choices(["New", "blue"], ["In work", "yellow"], ["Fixed", "green"])],
      ["Priority", "select", choices(["High", "red"], ["Medium", "orange"], ["Low", "gray"])],
      ["Assignee", "user"],
    ],
  },
  sprint: {
    icon: "🏃",
    defaultView: "board",
    todoMode: false,
    columns: [
      ["Title", "text"],
      ["Status", "select", choices(["To do", "gray"], ["In work", "yellow"], ["Done", "green"])],
      ["Points", "number"],
      ["Assignee", "user"],
    ],
  },
  content: {
    icon: "📅",
    defaultView: "calendar",
    todoMode: false,
    columns: [
      ["Title", "text"],
      ["Platform", "select", choices(["Letter", "blue"], ["Website", "purple"], ["Noticeboard", "orange"])],
      ["Status", "select", choices(["Idea", "gray"], ["Draft", "yellow"], ["Out", "green"])],
      ["Publish date", "date"],
      ["Link", "link"],
    ],
  },
} satisfies Record<string, Template>;

/**
 * Used when no template is chosen. Its one column makes sure that such a list has a primary column
 * too.
 */
export const blankList: Template = { icon: "📋", defaultView: "table", todoMode: false, columns: [["Name", "text"]] };
