import { Button, EmptyState, openActivity, openPlace, ScreenHead } from "@core";
import { CircleDashed } from "lucide-react";

export interface ComingScreenProps {
  title: string;
  /** One sentence: what a user will find here. */
  children: string;
  /** The activity shows it meanwhile: notifications and links lead here, and people have to get on. */
  inActivity?: boolean;
}

/** Holds the place of a screen that this version does not have. */
export function ComingScreen({ title, children, inActivity }: ComingScreenProps) {
  return (
    <main className="screen">
      <ScreenHead icon={CircleDashed} title={title} />
      <EmptyState
        title="Not in this version yet"
        action={
          inActivity ? (
            <Button onClick={openActivity}>Open Activity</Button>
          ) : (
            <Button onClick={() => openPlace({ kind: "page", path: "/chat" })}>Back to Chat</Button>
          )
        }
      >
        {inActivity ? `${children} Until then they wait for you in Activity.` : children}
      </EmptyState>
    </main>
  );
}
