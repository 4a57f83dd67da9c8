import { Bookmark } from "lucide-react";
import { PersonalScreen } from "../frame";
import { LaterPage } from "./later-page";

export const LaterHost = () => (
  <PersonalScreen name="later-host" title="Later" icon={Bookmark}>
    <LaterPage />
  </PersonalScreen>
);
