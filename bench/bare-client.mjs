// Counts an agent's frames on a channel socket with nothing but the socket client.
import WebSocket from "ws";

const { url, token, slug, call, frames } = JSON.parse(process.argv[2]);
const headers = { Authorization: `Bearer ${token}` };
const minted = await fetch(`${url}/api/channels/${slug}/ws-ticket`, { method: "POST", headers });
const { ticket } = await minted.json();
const address = `${url.replace("http", "ws")}/api/channels/${slug}/ws?ticket=${encodeURIComponent(ticket)}`;
const socket = new WebSocket(address);
let seen = 0;
let begin = 0;
socket.on("open", () => socket.send(JSON.stringify({ type: "message", content: call })));
socket.on("message", (data) => {
  if (JSON.parse(data).type !== "agent_token") return;
  // The clock starts with the first token frame, so neither connecting nor the agent's wait before
  // it writes counts towards the rate.
  begin ||= performance.now();
  if (++seen < frames) return;
  // process.send is there only when fork started the program.
  process.send(seen / ((performance.now() - begin) / 1000));
  socket.close();
  process.disconnect();
});
