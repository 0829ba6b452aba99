import type { Table } from "../keys.ts";

export const nl: Table = {
  deliveryAddress: {
    apartmentNumber: "Toevoeging",
    city: "Plaats",
    floor: "Verdieping",
    street: "Straat",
    streetNumber: "Huisnr.",
  },
  example: {
    withPlaceholders: "Voorbeeldvertaling met invulveld: %{placeholder}",
  },
  exitDialog: {
    areYouSure: "Wil je de app echt afsluiten?",
    title: "App afsluiten",
  },
  foregroundNotification: {
    text: "Wachten op bestellingen…",
    title: "Ventarro",
  },
  generic: {
    cancel: "Terug",
    close: "Sluiten",
    confirm: "Bevestigen",
    no: "Nee",
    ok: "OK",
    save: "Opslaan",
    search: "Zoeken",
    yes: "Ja",
  },
  help: {
    reportError: "Fout melden",
    supportAdminInfoHtml:
      '<h3>Je contactpersoon</h3><b>%{fullName}</b><br>Ma–do 8.00–16.00 uur<br>Vrijdag 8.00–14.00 uur<br>Mobiel: %{phone}<br>E-mail: <a href="mailto:%{email}">%{email}</a>',
    supportOfficeInfoHtml:
      '<h3>Klantenservice</h3>Maandag–vrijdag 8.00–18.00 uur<br>Zaterdag 10.00–18.00 uur<br>Zondag 10.00–16.00 uur<br>Mobiel: {{servicePhone}}<br>E-mail: <a href="mailto:{{serviceEmail}}">{{serviceEmail}}</a>',
    turnOffOrdersHtml:
      "Wil je <strong>online bestellingen uitzetten</strong>? Log in op het Admin Panel en stel een pauze in.",
  },
  networkConnectionSnackbar: {
    header: "Geen goede internetverbinding",
    retry: "Opnieuw",
  },
  order: {
    title: "Bestelling",
    actions: {
      accept: "Accepteren",
      reject: "Weigeren",
    },
    attributes: {
      acceptedBy: "Geaccepteerd door",
      cancelled: "Bestelling geannuleerd",
      customer: "Klant",
      customerNote: "Opmerkingen van de klant",
      deliveryAddress: "Bezorgadres",
      fulfillmentMethod: "Soort bestelling",
      lastReview: "Laatste beoordeling",
      orderedAt: "Besteld",
      orderId: "Bestel-ID",
      orderNumber: "Nummer",
      origin: "Herkomst",
      paymentMethod: "Betaalwijze",
      rejectReason: "Reden van weigering",
      requestedFulfillmentTime2: "Gewenste tijd",
      restaurant: "Restaurant",
      status: "Status",
    },
    paymentMethod: {
      bankTransfer: "Overboeking",
      card: "Pinnen",
      cash: "Contant",
      cashAndCard: "Contant en pin",
      mixed: "Gemengd (%{cash} contant, %{card} met pin)",
      offline: "Contant en/of pin",
      online: "Online",
      overUnderPayment: "Te veel of te weinig betaald",
      prepaid: "Al betaald",
    },
    paymentMethodShort: {
      bankTransfer: "Overboeking",
      card: "Pin",
      cash: "Contant",
      cashAndCard: "Contant en pin",
      mixed: "Gemengd",
      offline: "Contant/pin",
      online: "Online",
      prepaid: "Al betaald",
    },
    rejectReason: {
      deliveryProblems: "Problemen met de bezorging",
      dishNotFound: "Gekozen gerecht niet beschikbaar",
      terminalProblem: "Technische storing, bestel alstublieft opnieuw",
      tooManyOrders: "Te veel bestellingen",
      unsupportedAddress: "We bezorgen niet op dit adres",
    },
    requestedFulfillmentTime: {
      asap: "Zo snel mogelijk",
    },
  },
  orderNotification: {
    newOnlineOrders: "Nieuwe online bestellingen",
    show: "Bekijken",
    text: "Nieuwe bestellingen: %{count}",
  },
  orderPrintout: {
    delivery: "Bezorging",
    fulfillmentMethod: {
      delivery: "BEZORGEN",
      dineIn: "TER PLAATSE",
      takeaway: "AFHALEN",
    },
    paymentMethod: {
      card: "PIN",
      cash: "CONTANT",
      online: "ONLINE",
      prepaid: "Al betaald",
    },
    phone: "TELEFOON",
    tip: "Fooi",
    total: "Totaal",
  },
  print: {
    choosePrinter: "Printer kiezen",
    printing: "Bezig met printen",
    success: "Klaar met printen.",
    progress: {
      connected: "Verbonden met de printer",
      connecting: "Verbinden met %{deviceName}",
      connecting_: "Verbinden met de printer",
      disconnecting: "Verbinding verbreken",
      discovering: "Apparaten zoeken",
      downloadingData: "Gegevens downloaden",
      enablingBluetooth: "Bluetooth inschakelen",
      openingCashDrawer: "Kassalade openen",
      printingDailyReport: "Dagrapport printen",
    },
  },
  views: {
    archive: {
      menuTitle: "Archief",
      tabs: {
        today: "Vandaag",
        yesterday: "Gisteren",
      },
      title: "Archief",
    },
    help: {
      title: "Help",
    },
    incomingOrderDetails: {
      acceptDialog: {
        fulfillmentTime: "Gewenste tijd",
      },
      alreadyCancelled: "De bestelling is al geannuleerd.",
      alreadyConfirmed: "De bestelling is al bevestigd.",
      archivedMessage: "Bestelling naar het archief verplaatst",
      confirmationFailed: "Dat is niet gelukt. Probeer het opnieuw.",
      map: "Kaart",
    },
    incomingOrders: {
      noOrders: "Geen bestellingen",
      title2: "Te accepteren",
    },
    loadStaffInfo: {
      progressText: "Restaurantgegevens laden…",
    },
    login: {
      authCode: {
        label: "Inlogcode",
      },
      help: {
        title: "Help",
      },
      info: {
        title: "Hoe log je in?",
      },
      loginButton: {
        label: "Inloggen",
      },
      phoneButton: {
        label: "Code versturen",
      },
      title: "Inloggen",
      wrongCode: "Ongeldige inlogcode.",
    },
    newOrder: {
      orderEmpty: "De bestelling is leeg",
      userNote: "Opmerkingen",
    },
    settings: {
      appVersion: "App-versie",
      logout: "Uitloggen",
      numberOfCopies: "Aantal exemplaren",
      printer: "Printer",
      testPrintout: "Testbon",
      title: "Instellingen",
      autoPrint: {
        description: "Print de bon zodra je de bestelling accepteert",
        label: "Automatisch printen",
      },
      logoutDialog: {
        areYouSure: "Wil je echt uitloggen?",
        logout: "Uitloggen",
      },
    },
  },
  _common: {
    form: {
      errors: {
        required: "Verplicht",
        invalid: "Ongeldig",
      },
    },
  },
  _core_types: {
    date: {
      weekdays: {
        mon: "Maandag",
        tue: "Dinsdag",
        wed: "Woensdag",
        thu: "Donderdag",
        fri: "Vrijdag",
        sat: "Zaterdag",
        sun: "Zondag",
      },
    },
    order: {
      attributes: {
        total: "Totaal",
      },
      fulfillmentMethod: {
        delivery: "Bezorgen",
        takeaway: "Afhalen",
        dineIn: "Ter plaatse",
        courierPickup: "Koerier haalt op",
      },
    },
  },
};
