/*
 * Puts the saved-items page into the personal screen, titled Later.
 */
import { PersonalScreen } from "../frame";
import { LaterPage } from "./later-page";

export const LaterHost = () => (
  <PersonalScreen name="later-host" title="Later">
    <LaterPage />
  </PersonalScreen>
);
