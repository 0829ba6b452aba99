import type { Table } from "../keys.ts";

export const es: Table = {
  delivery: {
    trips: {
      name: "Ruta %{id}",
      new: "Nueva ruta",
      status: "Estado",
      title: "Ruta",
    },
  },
  generic: {
    cancel: "Cancelar",
    close: "Cerrar",
    save: "Guardar",
    yes: "Sí",
  },
  help: {
    reportError: "Informar de un error",
  },
  order: {
    title: "Pedido",
    actions: {
      accept: "Aceptar",
      printOrder: "Comanda",
      reject: "Rechazar",
    },
    paymentMethod: {
      card: "Tarjeta",
      cash: "Efectivo",
    },
    rejectReason: {
      tooManyOrders: "Demasiados pedidos",
    },
  },
  orderNotification: {
    text: "Pedidos nuevos: %{count}",
  },
  orderPrintout: {
    delivery: "Entrega",
    phone: "TELÉFONO",
    tip: "Propina",
    total: "Total",
  },
  print: {
    printing: "Imprimiendo",
    success: "Impresión terminada.",
  },
  views: {
    delivery: {
      newDelivery: {
        deliveryAddress: "Dirección de entrega",
        order: "Pedido",
        payment: "Pago",
        title: "Nueva entrega",
      },
    },
    incomingOrderDetails: {
      alreadyCancelled: "El pedido ya está cancelado.",
      alreadyConfirmed: "El pedido ya está aceptado.",
      archivedMessage: "El pedido se ha archivado",
      map: "Mapa",
    },
    login: {
      loginButton: {
        label: "Entrar",
      },
      title: "Iniciar sesión",
    },
    newOrder: {
      discard: "Descartar pedido",
      menuTitle2: "Nuevo pedido",
      orderEmpty: "El pedido está vacío",
      userNote: "Observaciones",
    },
    settings: {
      autoPrint: {
        label: "Impresión automática",
      },
      filter: {
        today: "Solo hoy",
      },
      logoutDialog: {
        areYouSure: "¿Cerrar la sesión?",
      },
      section: {
        orders: "Pedidos",
      },
    },
  },
  _common: {
    form: {
      errors: {
        required: "Obligatorio",
        invalid: "No válido",
      },
    },
  },
  _core_types: {
    date: {
      weekdays: {
        mon: "Lunes",
        tue: "Martes",
        wed: "Miércoles",
        thu: "Jueves",
        fri: "Viernes",
        sat: "Sábado",
        sun: "Domingo",
      },
    },
    order: {
      attributes: {
        total: "Total",
      },
      fulfillmentMethod: {
        delivery: "A domicilio",
      },
    },
  },
};
