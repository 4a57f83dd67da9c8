import { createUserStore } from "@core";
import { useStore } from "zustand";

/** The task that is open in the window, by its key or its id. */
const shown = createUserStore<{ task: string | null }>(() => ({ task: null }));

/** Opens a task over whatever is on screen. */
export const showTask = (idOrKey: string): void => shown.setState({ task: idOrKey });
export const hideTask = (): void => shown.setState({ task: null });
export const useShownTask = (): string | null => useStore(shown).task;
