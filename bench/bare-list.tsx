// The same number of plain rows in the bare virtual list.
import { useVirtualizer } from "@tanstack/react-virtual";
import { useRef } from "react";
import { createRoot } from "react-dom/client";

/**
 * Without a rows parameter this is Number(null), so 0, and the list stays empty.
 */
const count = Number(new URLSearchParams(location.search).get("rows"));
/**
 * The reading repeats every 97 rows, from 0 to 9.6: row 100 gives 100 % 97 = 3, so 0.3 °C.
 */
const rows = Array.from({ length: count }, (_, index) => `Reading ${index}: ${(index % 97) / 10} °C in the row.`);

function List() {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // Only a guess in pixels: measureElement reads each drawn row's real height, finds its place
    // by data-index, and corrects the total height and the starts of later rows.
    estimateSize: () => 60,
    overscan: 20,
  });
  return (
    <div ref={scroller} data-message-list="" style={{ height: "100vh", overflow: "auto" }}>
      <div style={{ height: list.getTotalSize(), position: "relative" }}>
        {list.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key}
            ref={list.measureElement}
            data-index={index}
            style={{ position: "absolute", top: 0, width: "100%", transform: `translateY(${start}px)`, padding: 8 }}
          >
            <b>Ada Lind</b> 09:41
            <p>{rows[index]}</p>
          </div>
        ))}
      </div>
    </div>
  );
}

const root = document.getElementById("root");
if (root) createRoot(root).render(<List />);
