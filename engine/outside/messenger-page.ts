/** Where a person plays those who write in a messenger. It asks its own server for everything. */
export const messengerPage = (name: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${name}, played by the local engine</title>
<style>
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
  body { max-width: 44rem; margin: 2rem auto; padding: 0 1rem; }
  h1 { font-size: 1.25rem; }
  h2 { font-size: 1rem; margin: 2rem 0 .25rem; }
  ol { list-style: none; padding: 0; margin: 0; white-space: pre-line; overflow-wrap: anywhere; }
  li.reply { margin-inline-start: 2rem; }
  li button { margin-inline-start: .5rem; font-size: .8rem; }
  form { display: flex; gap: .5rem; margin-top: .5rem; }
  form input { flex: 1; min-width: 0; }
  input, button { font: inherit; padding: .25rem .5rem; }
  label { margin-inline-end: 1rem; }
</style>
<h1>${name}, played by the local engine</h1>
<p>Write here as somebody outside. Bots of the workspace hear it, and what they say stands here.</p>
<p><label>Write as <input id="author" value="Marta"></label></p>
<main></main>
<h2>Another room</h2>
<form id="other"><input name="room" placeholder="Its id" required><input name="text" placeholder="Message" required><button>Send</button></form>
<h2>A new bot</h2>
<form id="bot"><input name="bot" placeholder="Its user name" required><button>Get its token</button></form>
<p><code id="token"></code></p>
<h2>Bad days</h2>
<p><label><input type="checkbox" id="refuses"> Refuse what bots send</label>
<label><input type="checkbox" id="repeats"> Deliver everything twice</label></p>
<script>
  const main = document.querySelector("main");
  const post = (path, body) =>
    fetch(path, { method: "POST", headers: { "content-type": "application/json" }, body: JSON.stringify(body) });
  const element = (tag, text, fields) => Object.assign(document.createElement(tag), { textContent: text }, fields);
  const answering = {};

  function write(room, form) {
    const text = form.elements.text.value;
    form.elements.text.value = "";
    const thread = answering[room];
    delete answering[room];
    post("write", { room, text, thread, author: author.value }).then(show);
  }

  function roomOf({ id, name }) {
    const section = element("section", "", { id: "room " + id });
    const form = element("form", "", { onsubmit: (event) => (event.preventDefault(), write(id, form)) });
    form.append(element("input", "", { name: "text", required: true, placeholder: "Message" }), element("button", "Send"));
    section.append(element("h2", name ? name + " (" + id + ")" : id), element("ol", ""), form);
    main.append(section);
    return section;
  }

  async function show() {
    const { rooms, mood } = await (await fetch("state")).json();
    refuses.checked = mood.refuses;
    repeats.checked = mood.repeats;
    for (const room of rooms) {
      const section = document.getElementById("room " + room.id) || roomOf(room);
      const field = section.querySelector("input");
      section.querySelector("ol").replaceChildren(...room.lines.map((line) => {
        const item = element("li", line.author + ": " + line.text, { className: line.thread ? "reply" : "" });
        const reply = element("button", "Reply", { onclick: () => (answering[room.id] = line.thread || line.id, field.focus()) });
        item.append(reply);
        return item;
      }));
    }
  }

  other.onsubmit = (event) => (event.preventDefault(), write(other.elements.room.value, other));
  bot.onsubmit = async (event) => {
    event.preventDefault();
    const answer = await fetch("token?bot=" + encodeURIComponent(bot.elements.bot.value.replace(/^@/, "")));
    token.textContent = (await answer.json()).token;
  };
  for (const box of [refuses, repeats])
    box.onchange = () => post("mood", { refuses: refuses.checked, repeats: repeats.checked });
  show();
  setInterval(show, 1500);
</script>
</html>`;
