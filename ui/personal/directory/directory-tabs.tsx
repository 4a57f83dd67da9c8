/*
 * Draws the switch between the two directories and navigates on a click. The entry for the current
 * page is disabled and marked with `aria-current`, and the labels in the table also define which
 * values `current` accepts.
 */
import { useNavigate } from "react-router";

const PAGES = [
  { label: "Channels", path: "/directory/channels" },
  { label: "People", path: "/directory/people" },
] as const;

/** From one directory to the other. */
export function DirectoryTabs({ current }: { current: (typeof PAGES)[number]["label"] }) {
  const navigate = useNavigate();
  return (
    <nav className="seg quiet" aria-label="Directory">
      {PAGES.map(({ label, path }) => (
        <button
          key={path}
          type="button"
          aria-current={label === current ? "page" : undefined}
          disabled={label === current}
          onClick={() => void navigate(path)}
        >
          {label}
        </button>
      ))}
    </nav>
  );
}
