import { createContext, useContext } from "react";
import type { Artifact } from "../artifacts";

/** What the pieces of a message text may do, and what they refer to. */
export interface MessageContext {
  /** The artifacts of this message, by their own id. */
  artifacts: ReadonlyMap<string, Artifact>;
  knownChannelSlugs?: ReadonlySet<string>;
  onOpenArtifact?: (artifact: Artifact) => void;
  onTaskOpen?: (taskIdOrKey: string) => void;
}

// It reaches the pieces past the finished paragraphs, which are not drawn again while more text comes in.
export const MessageTextContext = createContext<MessageContext>({ artifacts: new Map() });

export const useMessageContext = (): MessageContext => useContext(MessageTextContext);
