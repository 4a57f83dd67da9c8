import { showNotice } from "../../overlay";

/** Holds the place of a project's settings, which this version does not have. */
export const openProjectSettings = (): void =>
  void showNotice({
    title: "Project settings are not in this version yet",
    message: "Here you will change a project's name, its instructions and its files.",
  });
