export { CrewlineTabs, crewlinePageAlone } from "./tabs/crewline-tabs";
