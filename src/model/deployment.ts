/** What differs from one deployment to the next. An outside service whose setting is empty isn't used. */
export interface Deployment {
  /** Unless it has the page's own origin, its answers must expose their header `Date`: the clocks of many devices are wrong. */
  readonly defaultBackendUrl: string;
  /** Offered by the login screen's hidden choice of backends. */
  readonly alternativeBackendUrls: readonly string[];
  /** The feed of system alerts, and the headless CMS. */
  readonly alertUrl: string;
  readonly cmsUrl: string;

  /** Menu pictures of a restaurant whose menu names no address of its own. */
  readonly defaultImagePrefix: string;
  /** Never loaded: the empty menu has no pictures. */
  readonly emptyMenuImagePrefix: string;

  /** The maker's web site and customer service. */
  readonly makerSiteUrl: string;
  readonly serviceContacts: { readonly phone: string; readonly email: string };
  readonly testPrintoutQrAddress: string;
  /** A restaurant's site, as the sample order of the printout preview names it. */
  readonly sampleSiteUrl: string;

  readonly embedMapUrl: string;
  readonly embedMapApiKey: string;
  readonly directionsUrl: string;
  /** `{accessToken}` in the style's address is replaced by the token. */
  readonly mapStyleUrl: string;
  readonly mapboxAccessToken: string;

  /** The takeaway portal: the relay service on the way to it, its gateway, and its live orders. */
  readonly relayUrls: { readonly production: string; readonly staging: string; readonly beta: string };
  readonly portalGatewayUrl: string;
  readonly liveOrdersApiUrl: string;
  readonly liveOrdersWebsocketUrl: string;

  /** Where phones find a newer version. */
  readonly playStoreUrl: string;
  readonly appStoreUrl: string;
  readonly androidPackageUrls: {
    readonly production: string;
    readonly beta: string;
    readonly staging: string;
    readonly development: string;
  };

  readonly crashReportsDsn: string;
  /** Scripts of outside services that the page loads; `{account}` in an address is replaced by the account. */
  readonly analyticsScriptUrl: string;
  readonly analyticsAccount: string;
  readonly sessionRecorderScriptUrl: string;
  readonly sessionRecorderAccount: string;
  readonly surveyScriptUrl: string;
  readonly surveyAccountToken: string;
  /** Origins that the services above need besides those of the addresses in this file. */
  readonly furtherOrigins: {
    readonly connect: readonly string[];
    readonly script: readonly string[];
    readonly frame: readonly string[];
    readonly image: readonly string[];
  };
  /** Push messages and analytics on the desktop and in the browser. */
  readonly firebase:
    | {
        readonly apiKey: string;
        readonly authDomain: string;
        readonly databaseURL: string;
        readonly projectId: string;
        readonly storageBucket: string;
        readonly messagingSenderId: string;
        readonly appId: string;
        readonly measurementId: string;
      }
    | undefined;
}

/** Hosts reserved for examples: each deployment is built with its own copy of this file. */
export const deployment: Deployment = {
  defaultBackendUrl: "https://backend.example.com",
  alternativeBackendUrls: [],
  alertUrl: "",
  cmsUrl: "",

  defaultImagePrefix: "https://images.example.com/",
  emptyMenuImagePrefix: "https://images.example.com/",

  makerSiteUrl: "https://www.example.com",
  serviceContacts: { phone: "+48 22 555 01 00", email: "support@example.com" },
  testPrintoutQrAddress: "https://www.example.com/",
  sampleSiteUrl: "https://restaurant.example.com",

  embedMapUrl: "https://maps.example.com",
  embedMapApiKey: "",
  directionsUrl: "https://maps.example.com",
  mapStyleUrl: "",
  mapboxAccessToken: "",

  relayUrls: {
    production: "wss://relay.example.com:8442",
    staging: "wss://relay-staging.example.com:8442",
    beta: "wss://relay-beta.example.com:8442",
  },
  portalGatewayUrl: "wss://gateway.example.com",
  liveOrdersApiUrl: "https://live-orders.example.com/api",
  liveOrdersWebsocketUrl: "wss://live-orders.example.com",

  playStoreUrl: "",
  appStoreUrl: "",
  androidPackageUrls: { production: "", beta: "", staging: "", development: "" },

  crashReportsDsn: "",
  analyticsScriptUrl: "",
  analyticsAccount: "",
  sessionRecorderScriptUrl: "",
  sessionRecorderAccount: "",
  surveyScriptUrl: "",
  surveyAccountToken: "",
  furtherOrigins: { connect: [], script: [], frame: [], image: [] },
  firebase: undefined,
};
