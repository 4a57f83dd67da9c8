import { lookup } from "node:dns/promises";
import { request } from "node:http";
import { request as secureRequest } from "node:https";
import { BlockList, isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { findOutside } from "./outside-names";

export interface OutsideRequest {
  method: string;
  headers?: Record<string, string>;
  body?: string;
  /** Origins on this machine that are meant to be reached, such as stand-ins for outside services. */
  letThrough?: string[];
  /** So many letters of the answer are read, and no more. Without it a very long one is an error. */
  enough?: number;
}

const ownNetworks = new BlockList();
for (const [network, prefix] of [
  ...([
    ["0.0.0.0", 8],
    ["10.0.0.0", 8],
    ["100.64.0.0", 10],
    ["127.0.0.0", 8],
    ["169.254.0.0", 16],
  ] as const),
  ...([
    ["172.16.0.0", 12],
    ["192.0.0.0", 24],
    ["192.168.0.0", 16],
    ["198.18.0.0", 15],
    ["224.0.0.0", 3],
  ] as const),
] as const)
  ownNetworks.addSubnet(network, prefix, "ipv4");
for (const [network, prefix] of [
  ["::", 96],
  ["::1", 128],
  // Forms that a router turns into addresses of version 4.
  ["64:ff9b::", 96],
  ["64:ff9b:1::", 48],
  ["2002::", 16],
  ["fc00::", 7],
  ["fe80::", 9],
  ["ff00::", 8],
] as const)
  ownNetworks.addSubnet(network, prefix, "ipv6");

/** Addresses of this machine and of the network around it, also in the form that holds one of version 4. */
export function isOwnNetwork(address: string): boolean {
  const mapped = /^::ffff:([\d.]+)$/i.exec(address)?.[1];
  if (mapped) return isOwnNetwork(mapped);
  // A public address of this machine leads past the firewall that keeps others out.
  const isOwn = Object.values(networkInterfaces()).some((all) => all?.some((own) => own.address === address));
  return isOwn || ownNetworks.check(address, isIP(address) === 6 ? "ipv6" : "ipv4");
}

export interface OutsideAnswer {
  status: number;
  text: string;
  /** Where a redirect leads. */
  location?: string;
}

const refusal = () =>
  new Error("Addresses of this machine or its network cannot be called, unless QOR_ENGINE_LET_THROUGH names them.");
const longestAnswer = 1024 * 1024;
const patienceMs = 10_000;

/** People read it in the log of what they have set up. */
function inWords(error: Error, host: string): Error {
  switch ("code" in error && error.code) {
    case "ENOTFOUND":
      return new Error(`There is no host named ${host}.`, { cause: error });
    case "EAI_AGAIN":
      return new Error(`No name server says where ${host} is.`, { cause: error });
    case "ECONNREFUSED":
      return new Error(`Nobody listens at ${host}.`, { cause: error });
    case "ABORT_ERR":
      return new Error(`${host} did not answer within ${patienceMs / 1000} seconds.`, { cause: error });
    default:
      return error;
  }
}

/**
 * Calls an address that somebody typed in. What it stands for is checked at the moment of connecting, so a name cannot
 * first pass and then lead inside. Redirects are not followed: whoever does that calls here again.
 */
export function callOutside(address: string, options: OutsideRequest): Promise<OutsideAnswer> {
  const url = new URL(address);
  if (url.protocol !== "http:" && url.protocol !== "https:") throw new Error("Only web addresses can be called.");
  const isLetThrough = options.letThrough?.includes(url.origin) ?? false;
  const host = url.hostname.replace(/^\[|\]$/g, "");
  if (!isLetThrough && isIP(host) && isOwnNetwork(host)) throw refusal();
  const { method, headers, body, enough = Number.POSITIVE_INFINITY } = options;
  return new Promise((resolve, reject) => {
    const sent = (url.protocol === "https:" ? secureRequest : request)(
      url,
      {
        method,
        headers,
        signal: AbortSignal.timeout(patienceMs),
        // Nobody vouches for the certificate of a stand-in on this machine.
        rejectUnauthorized: !isLetThrough,
        lookup: (name, wanted, done) => {
          const finding = isLetThrough ? lookup(name, { ...wanted, all: true }) : findOutside(name);
          finding.then(
            (found) => {
              const isInside = !isLetThrough && found.some((one) => isOwnNetwork(one.address));
              const [first] = found;
              if (isInside || !first) done(refusal(), "", 4);
              else if (wanted.all) done(null, found);
              else done(null, first.address, first.family);
            },
            (error) => done(error, "", 4),
          );
        },
      },
      (response) => {
        let text = "";
        const { statusCode: status = 0, headers } = response;
        const end = () => resolve({ status, text: text.slice(0, enough), location: headers.location });
        response.setEncoding("utf8");
        response.on("data", (piece: string) => {
          text += piece;
          if (text.length >= enough) {
            end();
            response.destroy();
          } else if (text.length > longestAnswer) response.destroy(new Error("The answer is too long."));
        });
        response.on("end", end);
        response.on("error", reject);
      },
    );
    sent.on("error", (error) => reject(inWords(error, url.host)));
    sent.end(body);
  });
}
