/*
 * Joins the shared shell model and the project controller into the one object that the new look's
 * parts read. The controller works on the shell's own selection and setters, so there is no second
 * record of the active project.
 */
import { useProjectController } from "../../sidebar";
import { type ShellProps, useShellModel } from "../model/use-shell-model";

/** What the new look adds to every shell: projects that are tied to folders on this computer. */
export function useNewLookModel(props: ShellProps) {
  const model = useShellModel(props, "new");
  const { shell, agents, activeAgent, ossen } = model;
  const projects = useProjectController({
    agents,
    orchestrator: ossen,
    activeAgent,
    activeProjectId: shell.selection.projectId,
    view: shell.selection.view,
    openAgent: shell.openAgent,
    bumpHome: shell.bumpHome,
    setActiveProjectId: shell.setProject,
    setActiveConversationId: shell.setConversation,
    setProjectComposing: shell.setComposing,
  });
  const { closeSession, setProjectTab } = projects;

  return {
    ...model,
    projects,
    // Use this and the two below rather than the shell's methods of the same names: those do not
    // close the open session or go back to the conversations tab.
    openProject(projectId: string | null) {
      shell.openProject(projectId);
      setProjectTab("conversations");
      closeSession();
    },
    openConversation(conversationId: string) {
      shell.openConversation(conversationId);
      closeSession();
    },
    startConversation() {
      shell.startConversation();
      closeSession();
    },
  };
}

/**
 * Derived from the hook, so whatever it returns is in the type without a second list to maintain.
 */
export type NewLookModel = ReturnType<typeof useNewLookModel>;
