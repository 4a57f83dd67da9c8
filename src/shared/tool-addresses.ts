import { PRODUCTION_SKARVEL_URL, PRODUCTION_WIKI_URL } from "./origins";

/** Where each embedded tool is when nobody has entered another address. From its source, the client has stand-ins. */
export const toolAddresses = (isDevelopment: boolean) => ({
  skarvel: isDevelopment ? "http://127.0.0.1:7412" : PRODUCTION_SKARVEL_URL,
  wiki: isDevelopment ? "http://127.0.0.1:7413" : PRODUCTION_WIKI_URL,
  n8n: "http://localhost:5678",
  loomcart: "http://localhost:3010",
});
