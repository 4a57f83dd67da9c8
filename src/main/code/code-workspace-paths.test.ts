/*
 * Checks the rules for names, containment, bindable folders and binary content on plain values,
 * without touching the disk. Windows and POSIX path rules are passed in explicitly, so the path
 * cases give the same results on any system.
 */
import path from "node:path";
import { describe, expect, it } from "vitest";
import { badSegment, isInside, looksBinary, rootDenyReason } from "./code-workspace-paths";

const { win32, posix } = path;

describe("what a name may be", () => {
  // Each row holds the expected reason and names split at spaces, so a name containing a space
  // needs the separate test below.
  it.each([
    [null, "a.txt src README.md comma.txt .gitignore .eslintrc console.log common com10 .pem"],
    ["bad-name", ". .. a/b a\\b x:y file. a|b a*b a<b a?b"],
    ["device-name", "con CON.txt lpt1 Aux.log com\u00b9 nul.tar.gz conin$"],
    [
      "denied",
      ".env .env.local .env.example id_rsa id_ed25519.pub server.pem api.key cert.pfx .npmrc prod.env x.tfstate .git .claude .ssh CREDENTIALS",
    ],
  ])("%s", (reason, names) => {
    // The name stands on both sides so that a failure shows which one it was.
    for (const name of names.split(" ")) expect([name, badSegment(name)]).toEqual([name, reason]);
  });

  // 256 characters is one more than the longest name allowed.
  it("refuses an empty, an endless and a padded name, and what is none", () => {
    for (const name of ["", "x".repeat(256), "file ", "a\0b", undefined]) expect(badSegment(name)).toBe("bad-name");
  });
});

// "Proj-evil" shares only a prefix with its neighbour, and "..x" is an ordinary name and not a
// step upwards.
it.each([
  [win32, "C:\\Work\\Proj", "c:\\work\\proj\\src", true],
  [win32, "C:\\Work\\Proj", "C:\\Work\\Proj-evil\\x", false],
  [win32, "C:\\Work\\Proj", "D:\\Work\\Proj\\x", false],
  [posix, "/w/proj", "/w/proj-evil/x", false],
  [posix, "/w/proj", "/w/proj/x/../y", true],
  [posix, "/w/proj", "/w/proj/..x", true],
  [posix, "/w/proj", "/w/Proj/x", false],
])("tells what lies inside (%#)", (rules, parent, child, inside) => {
  expect(isInside(parent, child, rules)).toBe(inside);
});

it.each([
  ["\\\\server\\share\\proj", "root-unc"],
  ["\\\\?\\C:\\proj", "root-unc"],
  ["proj", "root-not-absolute"],
  ["D:\\", "root-is-drive-root"],
  ["C:\\Users", "root-contains-home"],
  ["c:\\users\\OP", "root-contains-home"],
  ["C:\\Users\\op\\.ssh\\keys", "root-protected"],
  ["C:\\Windows\\Temp", "root-protected"],
  ["E:\\Data", "root-protected"],
  ["D:\\work\\proj", null],
  ["C:\\Users\\op\\work", null],
])("says whether %s may be bound on Windows", (root, reason) => {
  // E:\Data is refused because it contains `userData`. No `env` is given, so C:\Windows comes from
  // the built-in default.
  const places = { home: "C:\\Users\\op", userData: "E:\\Data\\Tamberlyn", platform: "win32" };
  expect(rootDenyReason(root, places, win32)).toBe(reason);
});

it("takes bytes for text only when all of them are", () => {
  expect(looksBinary(Buffer.from("Grüße"))).toBe(false);
  // The first sample contains a zero byte; the others fail strict UTF-8 decoding.
  for (const bytes of [[0x50, 0x4b, 0, 3], [0xff, 0xfe, 0xfd, 0x41], [0xed, 0xa0, 0x80], [0xc3]])
    expect(looksBinary(Uint8Array.from(bytes))).toBe(true);
});
