/**
 * Lists the people of the sample workspace as plain data, from which the other sample files pick
 * by key. Role and status are given only where they differ from the ordinary, so most entries
 * carry just a key and a name.
 */
export interface SamplePerson {
  /**
   * Passed to idOf elsewhere, as in idOf("ines"), so a changed key has to change there too.
   */
  key: string;
  name: string;
  role?: "admin";
  status?: "disabled";
  /** Has a password of the engine's; the others come in through Slack. */
  signsIn?: true;
}

export const samplePeople: SamplePerson[] = [
  { key: "jonas", name: "Jonas Ekdahl", role: "admin", signsIn: true },
  { key: "ines", name: "Ines Haverkamp", signsIn: true },
  { key: "tomasz", name: "Tomasz Wrona", signsIn: true },
  { key: "leila", name: "Leila Farouk", signsIn: true },
  { key: "maximiliane", name: "Maximiliane von Oertzen-Brandt", role: "admin", signsIn: true },
  { key: "wim", name: "Wim Verstraete", signsIn: true },
  { key: "anneke", name: "Anneke Solheim" },
  { key: "bruno", name: "Bruno Tavares", status: "disabled" },
  { key: "chiara", name: "Chiara Montefusco" },
  { key: "dagny", name: "Dagny Aas" },
  { key: "emeka", name: "Emeka Nwachi" },
  { key: "greta", name: "Greta Winkelmoser" },
  { key: "jelka", name: "Jelka Pahor" },
  { key: "kofi", name: "Kofi Adomako" },
  { key: "lotte", name: "Lotte Brennecke" },
  { key: "marit", name: "Marit Ulvestad" },
  { key: "odile", name: "Odile Passerat" },
  { key: "piet", name: "Piet Hoekendijk" },
];
