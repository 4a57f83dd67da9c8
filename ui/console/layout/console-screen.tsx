import { ScreenHead, useKeptFocus } from "@core";
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import "./console-screen.css";

export interface ConsoleScreenProps {
  icon: LucideIcon;
  title: string;
  /** A word beside the title, such as how many there are. */
  topic?: ReactNode;
  /** Buttons at the end of the head; the page's next step stands last. */
  tools?: ReactNode;
  children: ReactNode;
}

/** A page of the console: its head, which stays in view, and what it shows. */
export const ConsoleScreen = ({ icon, title, topic, tools, children }: ConsoleScreenProps) => (
  <main ref={useKeptFocus<HTMLElement>()} className="screen console-screen">
    <ScreenHead icon={icon} title={title} fit>
      <span className="head-topic grow">{topic}</span>
      {tools}
    </ScreenHead>
    {children}
  </main>
);
