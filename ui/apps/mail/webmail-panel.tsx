import type { AppPanelProps } from "../tools/app-panel";
import { MailScreen } from "./mail-screen";
import { useOwnMail } from "./own-mail";

/** One's own mail. */
export const WebmailPanel = (props: AppPanelProps) => <MailScreen {...props} title="Webmail" {...useOwnMail()} />;
