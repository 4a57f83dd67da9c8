export { DirectMessagesPage, type DirectMessagesPageProps } from "./direct-messages-page";
