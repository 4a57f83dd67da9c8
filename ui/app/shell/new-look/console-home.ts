/** Apart from the group's index, all of which an import of the index would fetch. */
export { ConsoleHome } from "../../../console";
