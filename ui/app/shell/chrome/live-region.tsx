import { type Announcement, type Politeness, subscribeAnnouncements } from "@core";
import { useEffect, useState } from "react";

const SHOWN_MS = 8000;

/** Where a screen reader finds what `announce` says. Both places are always there, or the first text would be missed. */
export const LiveRegion = () => (
  <>
    <Region politeness="polite" role="status" />
    <Region politeness="assertive" role="alert" />
  </>
);

function Region({ politeness, role }: { politeness: Politeness; role: string }) {
  const [said, setSaid] = useState<Announcement | null>(null);

  useEffect(
    () => subscribeAnnouncements((announcement) => announcement.politeness === politeness && setSaid(announcement)),
    [politeness],
  );
  useEffect(() => {
    if (!said) return;
    const timer = setTimeout(() => setSaid(null), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [said]);

  return (
    <div className="live-region" role={role} aria-live={politeness} data-testid={`live-${politeness}`}>
      {said && <span key={said.seq}>{said.message}</span>}
    </div>
  );
}
