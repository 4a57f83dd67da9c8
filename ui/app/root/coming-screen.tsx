import { Button, EmptyState, openPlace, ScreenHead } from "@core";
import { CircleDashed } from "lucide-react";

export interface ComingScreenProps {
  title: string;
  /** One sentence: what a user will find here. */
  children: string;
}

/** Holds the place of a screen that this version does not have. */
export function ComingScreen({ title, children }: ComingScreenProps) {
  return (
    <main className="screen">
      <ScreenHead icon={CircleDashed} title={title} />
      <EmptyState
        title="Not in this version yet"
        action={<Button onClick={() => openPlace({ kind: "page", path: "/chat" })}>Back to Chat</Button>}
      >
        {children}
      </EmptyState>
    </main>
  );
}
